/**
 * Lays the lessons of all goals out over the coming days. Nothing of the plan is stored: it follows from the lessons, the
 * free half hours and the cards that fall due.
 */
import { dayStart, formatDayKey } from '../../shared/days.ts';
import type { ReviewLoad } from '../../shared/records/studyPlan.ts';
import { rangesFromMinute, type TimeRange } from '../../shared/studySlots.ts';
import {
  type DayPlan,
  type FreeTime,
  type GoalLesson,
  type GoalPlanState,
  hasLessonsLeft,
  placeAttendedLessons,
  planDay,
} from './dayPlan.ts';

const MAX_PLAN_DAYS = 366;

interface Planning {
  now: Date;
  ranges: readonly TimeRange[];
  /** For each goal its lessons in teaching order, and those that are still to come, the next one first. */
  goals: readonly { lessons: readonly GoalLesson[]; left: readonly GoalLesson[] }[];
  attendedToday: readonly GoalLesson[];
  reviewLoadOf: (day: string) => ReviewLoad;
}

interface GoalSchedule {
  /** Days with lessons. */
  days: Map<string, DayPlan>;
  /** For each goal the day of its last lesson; null when it is over a year away, or there is none. */
  finishDays: (string | null)[];
}

export function planGoalSchedule({
  now,
  ranges,
  goals,
  attendedToday,
  reviewLoadOf,
}: Planning): GoalSchedule {
  const days = Array.from({ length: MAX_PLAN_DAYS }, (_, later) => formatDayKey(dayStart(now, later)));
  const minute = now.getHours() * 60 + now.getMinutes();
  const attended = placeAttendedLessons(attendedToday, ranges);
  const freeTimeOf = (day: string): FreeTime => {
    const isToday = day === days[0];
    return {
      day,
      ranges: isToday ? rangesFromMinute(ranges, Math.max(minute, attended.end)) : ranges,
      review: reviewLoadOf(day),
      hadLesson: isToday && attendedToday.length > 0,
    };
  };

  /** How many days a whole course would take if it was the only one; 0 when it has no end. */
  const daysAlone = (lessons: readonly GoalLesson[]) => {
    const goal: GoalPlanState = { lessons, cursor: 0, finish: null };
    const free = { day: '', ranges, review: { day: '', cards: 0, minutes: 0 }, hadLesson: false };
    let count = 0;
    for (; hasLessonsLeft(goal) && count < MAX_PLAN_DAYS; count++) planDay([goal], free);
    return hasLessonsLeft(goal) ? 0 : count;
  };

  const states = goals.map(({ lessons, left }) => ({
    lessons: left,
    cursor: 0,
    finish: null,
    alone: daysAlone(lessons),
  }));
  // The goal that takes longest is served first, every day the same: else their last days would change places.
  const queue = states.filter(hasLessonsLeft).sort((a, b) => b.alone - a.alone);

  const planned = new Map<string, DayPlan>();
  for (const day of days) {
    const { review, lessons } = planDay(queue, freeTimeOf(day));
    const all = day === days[0] ? [...attended.blocks, ...lessons] : lessons;
    if (all.length > 0) planned.set(day, { review, lessons: all });
    if (!queue.some(hasLessonsLeft)) break;
  }
  return { days: planned, finishDays: states.map(({ finish }) => finish) };
}
