/** Which lessons the learner has attended, told by his classes, and on which day each was over. */
import { getDatabase } from '../index.ts';
import { nowUnixSeconds } from '../time.ts';

interface LoggedLesson {
  course_id: number;
  lesson_id: number;
  day: string;
}

/**
 * A lesson is logged once, however often it is taken, unless it was taken up again before its end. False when it was there
 * already, or is gone.
 */
export function logStudiedLesson(courseId: number, lessonId: number, day: string): boolean {
  const { changes } = getDatabase()
    .prepare(
      `INSERT INTO study_log (course_id, lesson_id, day, created_at)
       SELECT @courseId, id, @day, @now FROM learning_lessons WHERE id = @lessonId
       ON CONFLICT (lesson_id) DO UPDATE SET day = excluded.day, created_at = excluded.created_at WHERE day = ''`,
    )
    .run({ courseId, lessonId, day, now: nowUnixSeconds() });
  return changes > 0;
}

/** A lesson that was ended before all was taught is to be learned again, until it has another day. True when it was. */
export function reopenStudiedLesson(lessonId: number): boolean {
  const { changes } = getDatabase()
    .prepare(
      `UPDATE study_log SET day = '' WHERE lesson_id = @lessonId AND day <> '' AND NOT EXISTS (
         SELECT 1 FROM learning_sessions s JOIN learning_lessons l ON l.id = s.current_lesson_id
         WHERE l.id = @lessonId AND s.attended_at IS NOT NULL AND (
           NOT json_valid(l.lesson_plan) OR s.current_step_index >= json_array_length(l.lesson_plan, '$.steps')
         )
       )`,
    )
    .run({ lessonId });
  return changes > 0;
}

/** Without those that were taken up again. */
export function listStudyLog(): LoggedLesson[] {
  return getDatabase()
    .prepare(`SELECT course_id, lesson_id, day FROM study_log WHERE day <> '' ORDER BY created_at, id`)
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

/** What the learner has made of a lesson. */
interface AttendedLesson {
  lesson_id: number;
  /** On which it was over: empty when he has taken it up again since, null when it never was. */
  day: string | null;
  /** A class on it can be gone on with. */
  is_open: 0 | 1;
  /** How many steps of its plan he was taught at most; null when the classes are gone. */
  steps: number | null;
}

/** All of a course in which the learner himself has been, the last one first. */
export function listAttendedLessons(courseId: number): AttendedLesson[] {
  return getDatabase()
    .prepare(
      `SELECT lesson_id, MAX(day) AS day, MAX(is_open) AS is_open, MAX(steps) AS steps FROM (
         SELECT current_lesson_id AS lesson_id, NULL AS day, attended_at,
           status IS NOT 'completed' OR completed_at IS NULL AS is_open, current_step_index AS steps
         FROM learning_sessions WHERE course_id = @courseId AND attended_at IS NOT NULL
         UNION ALL SELECT lesson_id, day, 0, 0, NULL FROM study_log WHERE course_id = @courseId
       ) WHERE lesson_id IS NOT NULL GROUP BY lesson_id ORDER BY MAX(attended_at) DESC, lesson_id DESC`,
    )
    .all({ courseId }) as AttendedLesson[];
}
