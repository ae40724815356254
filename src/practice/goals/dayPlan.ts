/** Places lessons and reviews within one day. Times are minutes since midnight. */
import type { LessonBlock, ReviewBlock, ReviewLoad } from '../../shared/records/studyPlan.ts';
import { formatClock, rangesFromMinute, type TimeRange } from '../../shared/studySlots.ts';

/** A rest lasts a third of its lesson. */
const REST_DIVISOR = 3;
/** A shorter review is done at any time of the day. */
const REVIEW_BLOCK_MIN_MINUTES = 30;

export interface GoalLesson {
  id: number;
  course_id: number;
  course_name: string;
  order_index: number;
  title: string;
  minutes: number;
}

/** A goal while days are planned. */
export interface GoalPlanState {
  lessons: readonly GoalLesson[];
  /** The next lesson to be placed. */
  cursor: number;
  /** The day of the last lesson, once it has its place. */
  finish: string | null;
}

export interface DayPlan {
  review: ReviewBlock | null;
  lessons: LessonBlock[];
}

export const hasLessonsLeft = ({ lessons, cursor }: GoalPlanState) => cursor < lessons.length;

const restMinutes = ({ minutes }: GoalLesson) => Math.ceil(minutes / REST_DIVISOR);
const spanMinutes = (lesson: GoalLesson) => lesson.minutes + restMinutes(lesson);

/** What one day has room for. */
export interface FreeTime {
  day: string;
  ranges: readonly TimeRange[];
  review: ReviewLoad;
  /** It has had a lesson, and needs no other one. */
  hadLesson: boolean;
}

/** A long review comes first, and the lessons of the goals after it. */
export function planDay(goals: readonly GoalPlanState[], free: FreeTime): DayPlan {
  const { ranges, review } = free;
  const { cards, minutes } = review;
  const [first] = ranges;
  if (!first || minutes <= REVIEW_BLOCK_MIN_MINUTES) {
    return { review: null, lessons: packLessonsIntoSlots(goals, free) };
  }
  const end = first.start + minutes;
  return {
    review: { key: 'review', start: formatClock(first.start), end: formatClock(end), minutes, cards },
    lessons: packLessonsIntoSlots(goals, { ...free, ranges: rangesFromMinute(ranges, end) }, end),
  };
}

/**
 * Fills the ranges with the next lessons of the goals, the first goal first. On a day on which none fits there is one all
 * the same, so that a long lesson doesn't hold up a course for ever.
 */
function packLessonsIntoSlots(
  goals: readonly GoalPlanState[],
  { day, ranges, hadLesson }: FreeTime,
  fallbackStart?: number,
): LessonBlock[] {
  const blocks: LessonBlock[] = [];
  for (const { start, end } of ranges) {
    let minute = start;
    const fits = ({ lessons, cursor }: GoalPlanState) =>
      cursor < lessons.length && minute + spanMinutes(lessons[cursor]!) <= end;
    for (let goal = goals.find(fits); goal; goal = goals.find(fits)) {
      const lesson = takeLesson(goal, day);
      blocks.push(lessonBlock(lesson, minute));
      minute += spanMinutes(lesson);
    }
  }
  const start = ranges[0]?.start ?? fallbackStart;
  const next = goals.find(hasLessonsLeft);
  if (hadLesson || blocks.length > 0 || start === undefined || !next) return blocks;
  return [lessonBlock(takeLesson(next, day), start)];
}

function takeLesson(goal: GoalPlanState, day: string): GoalLesson {
  const lesson = goal.lessons[goal.cursor++]!;
  if (!hasLessonsLeft(goal)) goal.finish = day;
  return lesson;
}

/**
 * Lessons that were attended, one after the other where the plan had them, so that the rest of it stays. `end` is when they
 * are over: never when one fits nowhere, which has its day for itself.
 */
export function placeAttendedLessons(
  lessons: readonly GoalLesson[],
  ranges: readonly TimeRange[],
): { blocks: LessonBlock[]; end: number } {
  let minute = ranges[0]?.start ?? 0;
  let isFull = false;
  const blocks = lessons.map((lesson) => {
    const span = spanMinutes(lesson);
    const room = rangesFromMinute(ranges, minute).find(({ start, end }) => start + span <= end);
    isFull ||= !room;
    const start = room?.start ?? minute;
    minute = start + span;
    return lessonBlock(lesson, start, true);
  });
  return { blocks, end: isFull ? Number.POSITIVE_INFINITY : minute };
}

function lessonBlock(lesson: GoalLesson, start: number, done = false): LessonBlock {
  const { id, course_id, course_name, order_index, title, minutes } = lesson;
  return {
    key: `lesson:${id}`,
    course_id,
    course_name,
    lesson_id: id,
    lesson_title: title.trim() || `第 ${order_index + 1} 节`,
    order_index,
    start: formatClock(start),
    end: formatClock(start + minutes),
    minutes,
    rest_after: restMinutes(lesson),
    done,
  };
}
