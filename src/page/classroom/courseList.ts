/** The courses that can be taught on a map: its chosen knowledge base, with lessons and classes. */
import { createEffect, createMemo, createSignal, on } from 'solid-js';
import { isNumber } from '../../shared/looseValues.ts';
import type { LessonSummary, SessionHistoryEntry } from '../../shared/records/learning.ts';
import { createHostData } from '../ui/hostData.ts';
import { persisted } from '../ui/pageSettings.ts';
import { usePoll } from '../ui/poll.ts';
import { createAiLearners, isOnStage } from './aiLearner.ts';

const REFRESH_MS = 3000;
export const LESSONS_PER_PAGE = 5;

const isBeingPrepared = ({ plan_status }: Pick<LessonSummary, 'plan_status'>) =>
  plan_status === 'drafting' || plan_status === 'reviewing';

/** The setting that holds which knowledge base is taught on a map. */
export const taughtBaseKey = (mindmapId: number) => `selected_kb_${mindmapId}` as const;

/** It is brought up to date each time it comes into view, and keeps what it shows meanwhile. */
export function createCourseList(mindmapId: number, isInView: () => boolean) {
  const onSchedule = [desktopAPI.onScheduleChanged];
  const chosen = persisted(taughtBaseKey(mindmapId), null, isNumber);
  const bases = createHostData(
    'knowledge bases',
    async () => {
      const [all] = await Promise.all([desktopAPI.kb.list(), chosen.load()]);
      return all.filter(({ doc_count }) => doc_count > 0);
    },
    { on: onSchedule },
  );

  const base = () => bases()?.find(({ id }) => id === chosen.value()) ?? bases()?.[0];
  const course = createHostData('course', readCourse, { of: () => base()?.id, on: onSchedule });
  const aiLearners = createAiLearners();

  const reload = () => Promise.all([bases.reload(), course.reload(), aiLearners.reload()]);
  createEffect(on(isInView, (inView) => inView && void reload(), { defer: true }));
  usePoll(
    REFRESH_MS,
    () => Promise.all([course.reload(), aiLearners.reload()]),
    () => isInView() && (course()?.lessons.some(isBeingPrepared) || aiLearners()?.some(isOnStage)),
  );

  /** Where the learner goes on is what he sees first. */
  const nextPlace = () => course()?.lessons.findIndex(({ is_next }) => is_next) ?? 0;
  const nextId = createMemo(() => course()?.lessons[nextPlace()]?.id);
  const [turnedTo, turnTo] = createSignal<number | null>(null);
  createEffect(on(nextId, () => turnTo(null)));
  const pageCount = () => Math.max(1, Math.ceil((course()?.lessons.length ?? 0) / LESSONS_PER_PAGE));
  return {
    bases,
    base,
    chooseBase: chosen.save,
    course,
    aiLearners,
    reload,
    pageCount,
    page: () => Math.min(turnedTo() ?? pageOf(nextPlace()), pageCount()),
    turnTo,
  };
}

export type CourseList = ReturnType<typeof createCourseList>;

interface CourseContent {
  lessons: LessonSummary[];
  /** Newest first. */
  classes: SessionHistoryEntry[];
}

/** To look at a base makes no course of it. */
export async function readCourse(kbId: number): Promise<CourseContent> {
  const { learning } = desktopAPI;
  const { courseId } = await learning.scheduleStatus(kbId);
  if (courseId === null) return { lessons: [], classes: [] };
  const [lessons, history] = await Promise.all([
    learning.listLessons(courseId),
    learning.listSessionHistory(),
  ]);
  return { lessons, classes: history.filter(({ course_id }) => course_id === courseId) };
}

const pageOf = (place: number) => Math.floor(Math.max(0, place) / LESSONS_PER_PAGE) + 1;
