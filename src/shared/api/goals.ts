import type { GoalCourse, ScheduleOverview } from '../records/studyPlan.ts';

export interface GoalChannels {
  'goal:courses': () => GoalCourse[];
  'goal:create': (courseId: number) => boolean;
  'goal:delete': (goalId: number) => boolean;
  /** The half hours of every day, from 0 to 47, that are free for learning. */
  'slots:set': (cells: number[]) => boolean;
  /** Of this month, unless another one is named. */
  'schedule:overview': (month?: { year?: number; month?: number }) => ScheduleOverview;
}
