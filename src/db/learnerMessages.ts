/** What the learner has said and answered in other classes of a course. */
import { isRecord } from '../shared/looseValues.ts';
import {
  ASKING_ACTIONS,
  CLOSING_QUESTION,
  type LearningSession,
  type SessionMessage,
} from '../shared/records/learning.ts';
import { getDatabase } from './index.ts';
import { parseList } from './storedJson.ts';

/** A conversation can weigh megabytes. */
const MOST_CLASSES = 20;

interface Said {
  message: SessionMessage;
  /** The tutor had asked him something. */
  isAnswer: boolean;
}

export interface EarlierMessage extends Said {
  /** Empty when the lesson is gone. */
  lesson: string;
}

/** By database and class, what was found in it, until it goes on. */
const found = new WeakMap<object, Map<number, readonly Said[]>>();

/** From the last classes in which he was himself, in the order in which they were held. */
export function listEarlierMessages({
  id,
  course_id,
}: Pick<LearningSession, 'id' | 'course_id'>): EarlierMessage[] {
  const classes = getDatabase()
    .prepare(
      `SELECT s.id, COALESCE(l.title, '') AS lesson
       FROM learning_sessions s LEFT JOIN learning_lessons l ON l.id = s.current_lesson_id
       WHERE s.course_id = @course_id AND s.id <> @id AND s.attended_at IS NOT NULL
       ORDER BY s.attended_at DESC, s.id DESC LIMIT ${MOST_CLASSES}`,
    )
    .all({ id, course_id }) as { id: number; lesson: string }[];
  return classes
    .toReversed()
    .flatMap(({ id: sessionId, lesson }) => saidIn(sessionId).map((said) => ({ ...said, lesson })));
}

/** For whoever writes a conversation. */
export function forgetSaid(sessionId: number): void {
  found.get(getDatabase())?.delete(sessionId);
}

function saidIn(sessionId: number): readonly Said[] {
  const database = getDatabase();
  const classes = found.get(database) ?? new Map<number, readonly Said[]>();
  found.set(database, classes);
  const known = classes.get(sessionId);
  if (known) return known;
  const messages = database
    .prepare('SELECT messages FROM learning_sessions WHERE id = ?')
    .pluck()
    .get(sessionId);
  const said = readSaid(parseList(messages as string) as SessionMessage[]);
  classes.set(sessionId, said);
  return said;
}

function readSaid(messages: readonly SessionMessage[]): Said[] {
  let isAsked = false;
  return messages.flatMap((message) => {
    // What is damaged in one class must not end all others.
    if (!isRecord(message) || typeof message.content !== 'string') return [];
    const { role, action = '', content, quiz } = message;
    if (role === 'user') return { message, isAnswer: isAsked };
    if (role === 'assistant' && !quiz) isAsked = ASKING_ACTIONS.has(action) || CLOSING_QUESTION.test(content);
    return quiz?.answers ? { message, isAnswer: false } : [];
  });
}
