/** What the learner has said and answered in other classes of a course. */
import type { LearningSession, SessionMessage } from '../shared/records/learning.ts';
import { getDatabase } from './index.ts';

/** A conversation can weigh megabytes. */
const MOST_CLASSES = 20;

export interface EarlierMessage {
  /** Empty when the lesson is gone. */
  lesson: string;
  message: SessionMessage;
}

/** From the last classes in which he was himself, in the order in which they were held. */
export function listEarlierMessages({
  id,
  course_id,
}: Pick<LearningSession, 'id' | 'course_id'>): EarlierMessage[] {
  const rows = getDatabase()
    .prepare(
      `SELECT COALESCE(l.title, '') AS lesson, m.value AS message
       FROM (
         SELECT * FROM learning_sessions WHERE course_id = @course_id AND id <> @id AND attended_at IS NOT NULL
         ORDER BY attended_at DESC, id DESC LIMIT ${MOST_CLASSES}
       ) s
       JOIN json_each(CASE WHEN json_valid(s.messages) THEN s.messages ELSE '[]' END) m
       LEFT JOIN learning_lessons l ON l.id = s.current_lesson_id
       WHERE CASE m.type WHEN 'object' THEN m.value ->> '$.role' = 'user' OR m.value ->> '$.quiz.answers' IS NOT NULL END
       ORDER BY s.attended_at, s.id, m.key`,
    )
    .all({ id, course_id }) as { lesson: string; message: string }[];
  return rows.map(({ lesson, message }) => ({ lesson, message: JSON.parse(message) }));
}
