import { scheduleProgress } from '../../course/division.ts';
import { courseProgress } from '../../course/progress.ts';
import { liveReviewTimes } from '../../db/cards/reviewCards.ts';
import {
  listLessonLengths,
  listStudyGoals,
  listStudySlots,
  type StudyGoal,
} from '../../db/practice/goals.ts';
import { listStudyLog } from '../../db/practice/studyLog.ts';
import { formatDayKey } from '../../shared/days.ts';
import type { GoalSummary, ScheduleOverview } from '../../shared/records/studyPlan.ts';
import { describeStudySlots } from '../../shared/studySlots.ts';
import { buildMonthCalendar } from './calendar.ts';
import type { GoalLesson } from './dayPlan.ts';
import { planGoalSchedule } from './plan.ts';
import { createReviewLoads } from './reviewLoad.ts';

const DEFAULT_LESSON_MINUTES = 45;

/** All goals with the calendar of one month: of this month, unless a real one is named. */
export function overview(
  asked: { year?: unknown; month?: unknown } = {},
  now = new Date(),
): ScheduleOverview {
  const today = formatDayKey(now);
  const slots = describeStudySlots(listStudySlots());
  const reviewLoadOf = createReviewLoads(liveReviewTimes(), today);
  const log = listStudyLog();
  const goals = listStudyGoals().map((goal) => {
    const lessons = listGoalLessons(goal);
    const byId = new Map(lessons.map((lesson) => [lesson.id, lesson]));
    return { goal, lessons, left: courseProgress(goal.course_id).ahead.map((id) => byId.get(id)!) };
  });

  const attended = groupByDay(
    log,
    goals.flatMap(({ lessons }) => lessons),
  );
  const { days: planned, finishDays } = planGoalSchedule({
    now,
    ranges: slots.ranges,
    goals,
    attendedToday: attended.get(today) ?? [],
    reviewLoadOf,
  });
  const weeks = buildMonthCalendar({
    year: wholeNumber(asked.year) ?? now.getFullYear(),
    month: wholeNumber(asked.month, 1, 12) ?? now.getMonth() + 1,
    today,
    slots,
    planned,
    attended,
    reviewLoadOf,
  });
  const daysOfMonth = weeks.flat().filter(({ in_month }) => in_month);
  const summaries = goals.map(({ goal, lessons, left }, index) =>
    summarizeGoal(goal, lessons.length, left, finishDays[index]!),
  );

  return {
    goals: summaries,
    slots,
    weeks,
    summary: {
      lessons_left: goals.flatMap(({ left }) => left).length,
      finish_day: finishOfAll(summaries),
      review_cards: daysOfMonth.reduce((sum, { review }) => sum + review.cards, 0),
      lessons_done: daysOfMonth.flatMap(({ lessons }) => lessons.filter(({ done }) => done)).length,
    },
  };
}

function listGoalLessons({ course_id, course_name }: StudyGoal): GoalLesson[] {
  return listLessonLengths(course_id).map(({ est_minutes, ...lesson }) => ({
    ...lesson,
    course_id,
    course_name,
    minutes: est_minutes > 0 ? est_minutes : DEFAULT_LESSON_MINUTES,
  }));
}

function summarizeGoal(
  { id, course_id, course_name, kb_id }: StudyGoal,
  lessons_total: number,
  left: readonly GoalLesson[],
  finish_day: string | null,
): GoalSummary {
  const { unslicedDocs, undividedSegments } = scheduleProgress(kb_id);
  return {
    id,
    course_id,
    course_name,
    lessons_total,
    lessons_done: lessons_total - left.length,
    minutes_left: left.reduce((sum, { minutes }) => sum + minutes, 0),
    finish_day,
    undivided: unslicedDocs + undividedSegments > 0,
  };
}

/** Nobody knows it while a goal has no last day: its lessons aren't all there, or go on beyond the plan. */
function finishOfAll(goals: readonly GoalSummary[]): string | null {
  const isOpen = ({ undivided, minutes_left, finish_day }: GoalSummary) =>
    undivided || (minutes_left > 0 && finish_day === null);
  const days = goals.flatMap(({ finish_day }) => finish_day ?? []);
  return goals.some(isOpen) ? null : (days.sort().at(-1) ?? null);
}

/** The lessons that were attended, in that order. */
function groupByDay(
  log: ReturnType<typeof listStudyLog>,
  lessons: readonly GoalLesson[],
): Map<string, GoalLesson[]> {
  const byId = new Map(lessons.map((lesson) => [lesson.id, lesson]));
  const days = new Map<string, GoalLesson[]>();
  for (const { lesson_id, day } of log) {
    const lesson = byId.get(lesson_id);
    if (lesson) days.set(day, [...(days.get(day) ?? []), lesson]);
  }
  return days;
}

function wholeNumber(value: unknown, least = -Infinity, most = Infinity): number | null {
  return typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most
    ? value
    : null;
}
