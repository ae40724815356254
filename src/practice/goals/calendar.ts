import { monthGrid } from '../../shared/days.ts';
import type { CalendarDay, LessonBlock, ReviewLoad } from '../../shared/records/studyPlan.ts';
import type { StudySlots } from '../../shared/studySlots.ts';
import { type DayPlan, type GoalLesson, placeAttendedLessons } from './dayPlan.ts';

interface Calendar {
  year: number;
  /** 1 to 12. */
  month: number;
  today: string;
  slots: StudySlots;
  /** Days from today on that have lessons. */
  planned: ReadonlyMap<string, DayPlan>;
  /** By day, lessons that are over. */
  attended: ReadonlyMap<string, readonly GoalLesson[]>;
  reviewLoadOf: (day: string) => ReviewLoad;
}

/** The page of a month: before today what was attended, from today on what is planned. */
export function buildMonthCalendar({
  year,
  month,
  today,
  slots,
  planned,
  attended,
  reviewLoadOf,
}: Calendar): CalendarDay[][] {
  const weeks = monthGrid(year, month);
  // The first week always ends within the month.
  const monthKey = weeks[0]?.at(-1)?.slice(0, -2);

  return weeks.map((week) =>
    week.map((day) => {
      const { review, lessons }: DayPlan =
        day < today
          ? { review: null, lessons: placeAttendedLessons(attended.get(day) ?? [], slots.ranges).blocks }
          : (planned.get(day) ?? { review: null, lessons: [] });
      return {
        day,
        in_month: day.slice(0, -2) === monthKey,
        is_today: day === today,
        lessons,
        review: reviewLoadOf(day),
        review_slot: review,
        minutes_used: sum(lessons, ({ minutes }) => minutes),
        rest_minutes: sum(lessons, ({ rest_after }) => rest_after),
        minutes_available: slots.minutes,
        lessons_left: lessons.filter(({ done }) => !done).length,
      };
    }),
  );
}

const sum = (lessons: readonly LessonBlock[], minutesOf: (lesson: LessonBlock) => number) =>
  lessons.reduce((total, lesson) => total + minutesOf(lesson), 0);
