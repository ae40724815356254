/** The lessons of a course, of which the tutor sees one page at a time. */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { limits } from '../ai/prompts/limits.ts';
import { courseProgress } from '../course/progress.ts';
import { countPlanSteps } from '../db/course/lessons.ts';
import type { Lesson } from '../shared/records/learning.ts';

export interface OverviewPage {
  /** Counted from 1. */
  page: number;
  size: number;
}

export const FIRST_PAGE: OverviewPage = { page: 1, size: 10 };

/** The lessons in which the learner has been: `true`, or how little he was taught of one that he has left. */
export type Attendance = ReadonlyMap<number, true | string>;

export function readAttendance({ id, course_id }: Lesson): Attendance {
  const planned = countPlanSteps(course_id);
  const before = Array.from(courseProgress(course_id).attended, ([lessonId, taught]) => {
    const steps = planned.get(lessonId) ?? 0;
    return [lessonId, taught === null || taught >= steps || `只上了 ${taught}/${steps} 步`] as const;
  });
  return new Map([...before, [id, true]]);
}

export function renderCourseOverviewPage(
  lessons: readonly Pick<Lesson, 'id' | 'order_index' | 'title' | 'goal'>[],
  attendance: Attendance,
  wanted: OverviewPage,
): string {
  const { page, size, pages } = existingPage(lessons.length, wanted);
  const entries = lessons
    .slice((page - 1) * size, page * size)
    .map(({ id, order_index: order, title, goal }) => ({
      order,
      title,
      goal,
      attended: attendance.get(id) ?? false,
    }));
  const place = `第 ${page}/${pages} 页，每页 ${size} 节，共 ${lessons.length} 节课；可通过 load_page / load_page_size 请求翻页`;
  return `${MARKERS.courseOverview}（${place}）\n${JSON.stringify(entries, null, 1)}`;
}

/** Models fill in every field that they see: a request for the page that is on show changes nothing. */
export function turnPage(count: number, shown: OverviewPage, wanted: Partial<OverviewPage>): OverviewPage {
  const next = existingPage(count, { ...shown, ...wanted });
  const now = existingPage(count, shown);
  return next.page === now.page && next.size === now.size ? shown : { page: next.page, size: next.size };
}

function existingPage(count: number, { page, size }: OverviewPage): OverviewPage & { pages: number } {
  const perPage = clamp(size, limits.LOAD_PAGE_SIZE_LIMIT);
  const pages = Math.max(1, Math.ceil(count / perPage));
  return { page: clamp(page, pages), size: perPage, pages };
}

const clamp = (value: number, max: number) => Math.min(Math.max(Math.trunc(value), 1), max);
