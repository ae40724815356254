/** Which lessons the learner has attended, told by his classes. One that an AI attended has ended without a time. */
import { getDatabase } from '../index.ts';
import { nowUnixSeconds } from '../time.ts';

interface LoggedLesson {
  course_id: number;
  lesson_id: number;
  day: string;
}

/** A lesson is logged once, however often it is taken; false when it was there already, or is gone. */
export function logStudiedLesson(courseId: number, lessonId: number, day: string): boolean {
  const { changes } = getDatabase()
    .prepare(
      `INSERT OR IGNORE INTO study_log (course_id, lesson_id, day, created_at)
       SELECT @courseId, id, @day, @now FROM learning_lessons WHERE id = @lessonId`,
    )
    .run({ courseId, lessonId, day, now: nowUnixSeconds() });
  return changes > 0;
}

export function listStudyLog(): LoggedLesson[] {
  return getDatabase()
    .prepare('SELECT course_id, lesson_id, day FROM study_log ORDER BY id')
    .all() as LoggedLesson[];
}

/** A class and the lesson that it is on. */
interface ClassLesson {
  id: number;
  course_id: number;
  lesson_id: number | null;
}

export function listClassLessons(): ClassLesson[] {
  return getDatabase()
    .prepare('SELECT id, course_id, current_lesson_id AS lesson_id FROM learning_sessions')
    .all() as ClassLesson[];
}

/** Lessons whose class has ended with the learner in it, and that are not in the log. */
export function listUnloggedLessons(): { course_id: number; lesson_id: number; completed_at: number }[] {
  return getDatabase()
    .prepare(
      `SELECT course_id, current_lesson_id AS lesson_id, completed_at FROM learning_sessions
       WHERE status = 'completed' AND completed_at IS NOT NULL
         AND current_lesson_id NOT IN (SELECT lesson_id FROM study_log)
       ORDER BY completed_at`,
    )
    .all() as ReturnType<typeof listUnloggedLessons>;
}

/** Those that the learner has been in, also without having come to their end. */
export function attendedLessons(courseId: number): Set<number> {
  const ids = getDatabase()
    .prepare(
      `SELECT current_lesson_id FROM learning_sessions
       WHERE course_id = @courseId AND (status IS NOT 'completed' OR completed_at IS NOT NULL)
       UNION SELECT lesson_id FROM study_log WHERE course_id = @courseId`,
    )
    .pluck()
    .all({ courseId });
  return new Set(ids as number[]);
}

/** By course, the place of the farthest lesson that the learner has begun. */
export function furthestLessonByCourse(): Map<number, number> {
  const rows = getDatabase()
    .prepare(
      `SELECT s.course_id, MAX(l.order_index)
       FROM learning_sessions s JOIN learning_lessons l ON l.id = s.current_lesson_id
       WHERE s.status IS NOT 'completed' OR s.completed_at IS NOT NULL GROUP BY s.course_id`,
    )
    .raw()
    .all();
  return new Map(rows as [number, number][]);
}
