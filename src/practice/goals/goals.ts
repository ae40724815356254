/** What the learner says about his studies: the courses that he wants to finish, and when he has time. */
import { broadcast } from '../../base/events.ts';
import {
  deleteStudyGoal,
  insertStudyGoal,
  listGoalCourses,
  saveStudySlots,
} from '../../db/practice/goals.ts';
import { STUDY_SLOT_COUNT } from '../../shared/studySlots.ts';

export function addGoal(courseId: unknown): void {
  const course_id = requireId(courseId, '课程');
  if (!listGoalCourses().some(({ id }) => id === course_id)) {
    throw new Error('这门课还没有可读的原文：先到知识库上传文档，AI 读完会自动划出前几节课');
  }
  if (!insertStudyGoal(course_id)) throw new Error('这门课已经是一个目标了');
  broadcast('schedule:changed', { course_id });
}

export function deleteGoal(goalId: unknown): void {
  const goal_id = requireId(goalId, '目标');
  if (!deleteStudyGoal(goal_id)) throw new Error('这个目标已经不在了');
  broadcast('schedule:changed', { goal_id });
}

/** What is no half hour of a day is left out. */
export function setSlots(cells: unknown): void {
  if (!Array.isArray(cells)) throw new Error('时间段要一次给出，勾中哪些就交哪些格子');
  const known = Array.from({ length: STUDY_SLOT_COUNT }, (_, cell) => cell);
  saveStudySlots(known.filter((cell) => cells.includes(cell)));
  broadcast('schedule:changed', { slots: true });
}

function requireId(value: unknown, label: string): number {
  if (typeof value === 'number' && Number.isInteger(value) && value > 0) return value;
  throw new Error(`${label}的编号不对`);
}
