/** Courses that the learner wants to finish, and the days on which their lessons fall. Days are written YYYY-MM-DD. */
import type { StudySlots } from '../studySlots.ts';

/** A course that can be made a goal. */
export interface GoalCourse {
  id: number;
  name: string;
  segments: number;
  lessons: number;
  /** It is a goal already. */
  chosen: boolean;
}

/** A lesson in its place on a day. Times are written HH:MM. */
export interface LessonBlock {
  key: string;
  course_id: number;
  course_name: string;
  lesson_id: number;
  lesson_title: string;
  /** Its place in the course, from 0. */
  order_index: number;
  start: string;
  /** Of the lesson; the rest comes after it. */
  end: string;
  minutes: number;
  rest_after: number;
  /** The learner has attended it. */
  done: boolean;
}

/** Flashcards that take so long that they come before the day's lessons. */
export interface ReviewBlock {
  key: 'review';
  start: string;
  end: string;
  minutes: number;
  cards: number;
}

/** The cards due on a day, and how long they take. */
export interface ReviewLoad {
  day: string;
  cards: number;
  minutes: number;
}

export interface CalendarDay {
  day: string;
  in_month: boolean;
  is_today: boolean;
  lessons: LessonBlock[];
  review: ReviewLoad;
  review_slot: ReviewBlock | null;
  minutes_used: number;
  rest_minutes: number;
  minutes_available: number;
  lessons_left: number;
}

export interface GoalSummary {
  id: number;
  course_id: number;
  course_name: string;
  lessons_total: number;
  lessons_done: number;
  minutes_left: number;
  /** Null when all is done, and when the end can't be foreseen. */
  finish_day: string | null;
  /** A part of the course's texts is not made into lessons yet. */
  undivided: boolean;
}

export interface ScheduleOverview {
  goals: GoalSummary[];
  slots: StudySlots;
  /** Of the month, from Sunday to Saturday, with the days of its neighbours. */
  weeks: CalendarDay[][];
  summary: {
    lessons_left: number;
    /** When the last goal is reached. */
    finish_day: string | null;
    /** These two count the days of the month alone. */
    review_cards: number;
    lessons_done: number;
  };
}
