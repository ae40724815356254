import { dayStart, formatDayKey, parseDayKey } from '../../../shared/days.ts';
import type { CalendarDay } from '../../../shared/records/studyPlan.ts';
import { WEEKDAY_NAMES } from '../../ui/text.ts';
import type { StudyPlan } from './studyPlan.ts';

/** When the first lesson or review of a day begins; undefined on a free day, and once a lesson is over. */
export function startOf({ review_slot, lessons }: CalendarDay): string | undefined {
  return lessons[0]?.done ? undefined : (review_slot?.start ?? lessons[0]?.start);
}

export function relativeDayLabel(day: string, today: string): string {
  const date = parseDayKey(day);
  if (day === today) return '今天';
  if (day === formatDayKey(dayStart(parseDayKey(today), 1))) return '明天';
  return WEEKDAY_NAMES[date.getDay()]!;
}

/** Each goal has a colour of its own, as long as there are any. */
const COURSE_COLORS = ['--lesson', '--recall', '--narration', '--talk'];

export function courseColor({ overview }: StudyPlan, courseId: number): string {
  const place = overview()?.goals.findIndex(({ course_id }) => course_id === courseId) ?? 0;
  return `var(${COURSE_COLORS[Math.max(place, 0) % COURSE_COLORS.length]})`;
}
