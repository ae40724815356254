import { getDatabase } from './index.ts';
import { nowUnixSeconds } from './time.ts';

/** A lesson is logged once, however often it is taken; false when it was there already. */
export function logStudiedLesson(courseId: number, lessonId: number, day: string): boolean {
  const { changes } = getDatabase()
    .prepare('INSERT OR IGNORE INTO study_log (course_id, lesson_id, day, created_at) VALUES (?, ?, ?, ?)')
    .run(courseId, lessonId, day, nowUnixSeconds());
  return changes > 0;
}
