import { listGoalCourses } from '../../db/practice/goals.ts';
import { addGoal, deleteGoal, setSlots } from '../../practice/goals/goals.ts';
import { overview } from '../../practice/goals/overview.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';

export const goalHandlers: ChannelGroup<'goal' | 'slots' | 'schedule'> = {
  'goal:courses': listGoalCourses,
  'goal:create': (courseId) => {
    addGoal(courseId);
    return true;
  },
  'goal:delete': (goalId) => {
    deleteGoal(goalId);
    return true;
  },
  'slots:set': (cells) => {
    setSlots(cells);
    return true;
  },
  'schedule:overview': (month) => overview(month ?? {}),
};
