/** The courses that the learner wants to finish, and the half hours that he gives to them every day. */
import type { GoalCourse } from '../../shared/records/studyPlan.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds } from '../time.ts';

export interface StudyGoal {
  id: number;
  course_id: number;
  course_name: string;
  kb_id: number;
}

/** Oldest first. */
export function listStudyGoals(): StudyGoal[] {
  return getDatabase()
    .prepare(
      `SELECT g.id, g.course_id, c.name AS course_name, c.kb_id
       FROM study_goals g JOIN learning_courses c ON c.id = g.course_id ORDER BY g.created_at, g.id`,
    )
    .all() as StudyGoal[];
}

interface LessonLength {
  id: number;
  order_index: number;
  title: string;
  /** 0 when nobody has estimated it. */
  est_minutes: number;
}

/** In teaching order. */
export function listLessonLengths(courseId: number): LessonLength[] {
  return getDatabase()
    .prepare(
      `SELECT id, order_index, title, est_minutes FROM learning_lessons
       WHERE course_id = ? ORDER BY order_index, id`,
    )
    .all(courseId) as LessonLength[];
}

/** Courses with texts to learn from, the last changed first. */
export function listGoalCourses(): GoalCourse[] {
  const rows = getDatabase()
    .prepare(
      `SELECT id, name, (SELECT COUNT(*) FROM learning_segments WHERE course_id = c.id) AS segments,
         (SELECT COUNT(*) FROM learning_lessons WHERE course_id = c.id) AS lessons,
         EXISTS (SELECT 1 FROM study_goals WHERE course_id = c.id) AS chosen
       FROM learning_courses c WHERE status = 'active' AND segments > 0 ORDER BY updated_at DESC, id DESC`,
    )
    .all() as (Omit<GoalCourse, 'chosen'> & { chosen: number })[];
  return rows.map((course) => ({ ...course, chosen: course.chosen === 1 }));
}

/** False when the course is a goal already. */
export function insertStudyGoal(courseId: number): boolean {
  const { changes } = getDatabase()
    .prepare(
      'INSERT OR IGNORE INTO study_goals (course_id, created_at, updated_at) VALUES (@courseId, @now, @now)',
    )
    .run({ courseId, now: nowUnixSeconds() });
  return changes > 0;
}

export function deleteStudyGoal(id: number): boolean {
  return getDatabase().prepare('DELETE FROM study_goals WHERE id = ?').run(id).changes > 0;
}

export function listStudySlots(): number[] {
  return getDatabase()
    .prepare('SELECT slot_index FROM study_slots ORDER BY slot_index')
    .pluck()
    .all() as number[];
}

/** In place of all that were there. */
export function saveStudySlots(cells: readonly number[]): void {
  const database = getDatabase();
  storeTogether(() => {
    database.exec('DELETE FROM study_slots');
    database
      .prepare('INSERT INTO study_slots (slot_index, created_at) SELECT value, ? FROM json_each(?)')
      .run(nowUnixSeconds(), JSON.stringify(cells));
  });
}
