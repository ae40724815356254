/** Classes: one run of teaching each, with all that was said in it. */
import { broadcast } from '../base/events.ts';
import type {
  LearningSession,
  SessionHistoryEntry,
  SessionMessage,
  UnansweredTurn,
} from '../shared/records/learning.ts';
import { columnList } from './columnList.ts';
import { getDatabase } from './index.ts';
import { forgetSaid } from './learnerMessages.ts';
import { parseList, parseOptional } from './storedJson.ts';
import { nowUnixSeconds, unixSecondsToIso } from './time.ts';
import { insertRow, updateRow } from './writeRows.ts';

type Stored<Session> = Omit<Session, 'created_at' | 'completed_at' | 'attended_at'> & {
  created_at: number;
  completed_at: number | null;
  attended_at: number | null;
};
type JsonField = 'messages' | 'unanswered' | 'taken_back';
type SessionRow = Stored<Omit<LearningSession, JsonField>> & Record<JsonField, string | null>;

type NewSession = Pick<
  LearningSession,
  'course_id' | 'current_lesson_id' | 'current_segment_id' | 'mindmap_id' | 'agent_id'
>;

const FIELDS = columnList<'learning_sessions', SessionRow>({
  id: true,
  course_id: true,
  status: true,
  current_lesson_id: true,
  current_segment_id: true,
  current_step_index: true,
  mindmap_id: true,
  agent_id: true,
  messages: true,
  unanswered: true,
  taken_back: true,
  created_at: true,
  completed_at: true,
  attended_at: true,
});
const SESSIONS = `SELECT ${FIELDS} FROM learning_sessions`;

/** Where each field of a listed class is found. An index has those of `s`: a conversation can weigh megabytes. */
const HISTORY_SOURCES: Record<keyof SessionHistoryEntry, string> = {
  id: 's.id',
  course_id: 's.course_id',
  status: 's.status',
  current_step_index: 's.current_step_index',
  mindmap_id: 's.mindmap_id',
  created_at: 's.created_at',
  completed_at: 's.completed_at',
  attended_at: 's.attended_at',
  course_name: 'c.name',
  lesson_id: 'l.id',
  lesson_title: `COALESCE(l.title, '')`,
  segment_id: 'g.id',
  segment_title: `COALESCE(g.title, '')`,
  is_taught: `CASE WHEN json_valid(l.lesson_plan)
    THEN s.current_step_index >= json_array_length(l.lesson_plan, '$.steps') ELSE 0 END`,
};

/** Of the turn that waits for an answer. */
const TURN_ID = "CASE WHEN json_valid(unanswered) THEN json_extract(unanswered, '$.id') END";

export function insertSession(session: NewSession): LearningSession {
  return getSession(insertRow('learning_sessions', { ...session, created_at: nowUnixSeconds() }))!;
}

export function getSession(id: number): LearningSession | null {
  const row = getDatabase().prepare(`${SESSIONS} WHERE id = ?`).get(id);
  return row ? toSession(row as SessionRow) : null;
}

/** Newest first. */
export function listSessions(courseId: number): LearningSession[] {
  const rows = getDatabase()
    .prepare(`${SESSIONS} WHERE course_id = ? ORDER BY created_at DESC, id DESC`)
    .all(courseId);
  return (rows as SessionRow[]).map(toSession);
}

/** The newest class that is still open on a lesson. */
export function findOpenSession(lessonId: number): LearningSession | null {
  const row = getDatabase()
    .prepare(
      `${SESSIONS} WHERE current_lesson_id = ? AND status = 'active' ORDER BY created_at DESC, id DESC LIMIT 1`,
    )
    .get(lessonId);
  return row ? toSession(row as SessionRow) : null;
}

/** The class that has taught a lesson, or a segment without one: a completed one first, then the latest. */
export function findClassOn({
  course_id,
  lesson_id,
  segment_id,
}: Record<'course_id' | 'lesson_id' | 'segment_id', number | null>): LearningSession | null {
  const row = getDatabase()
    .prepare(
      `${SESSIONS} WHERE course_id = ? AND ${lesson_id ? 'current_lesson_id' : 'current_segment_id'} = ?
       ORDER BY status = 'completed' DESC, completed_at DESC, id DESC LIMIT 1`,
    )
    .get(course_id, lesson_id || segment_id);
  return row ? toSession(row as SessionRow) : null;
}

/** Every class of every course, newest first. */
export function listSessionHistory(): SessionHistoryEntry[] {
  const rows = getDatabase()
    .prepare(
      `SELECT ${Object.entries(HISTORY_SOURCES).map(([field, source]) => `${source} AS ${field}`)}
       FROM learning_sessions s
       JOIN learning_courses c ON c.id = s.course_id
       LEFT JOIN learning_lessons l ON l.id = s.current_lesson_id
       LEFT JOIN learning_segments g ON g.id = s.current_segment_id
       ORDER BY s.created_at DESC, s.id DESC`,
    )
    .all();
  return (rows as Stored<SessionHistoryEntry>[]).map(withIsoTimes);
}

/**
 * The one writer of a conversation. What is read here is written here, without a pause, so that two turns at once lose
 * nothing of each other. Every page hears of it. Null when the class is gone. `answered` is the turn that waits no longer.
 */
export function changeMessages(
  sessionId: number,
  change: (stored: SessionMessage[]) => SessionMessage[],
  answered: string | null = null,
): SessionMessage[] | null {
  const stored = getSession(sessionId)?.messages;
  if (!stored) return null;
  const messages = change(stored);
  getDatabase()
    .prepare(
      `UPDATE learning_sessions
       SET messages = ?, unanswered = CASE WHEN ${TURN_ID} = ? THEN NULL ELSE unanswered END
       WHERE id = ?`,
    )
    .run(JSON.stringify(messages), answered, sessionId);
  forgetSaid(sessionId);
  tellPages(sessionId);
  return messages;
}

export function appendMessages(sessionId: number, added: readonly SessionMessage[]): SessionMessage[] | null {
  return changeMessages(sessionId, (stored) => [...stored, ...added]);
}

/** What the learner has said is kept from here on until it is answered, whatever becomes of the page. */
export function beginTurn(sessionId: number, turn: UnansweredTurn): void {
  updateRow('learning_sessions', sessionId, { unanswered: JSON.stringify(turn) });
  tellPages(sessionId);
}

/** With a failure its words stay, for a page to give them back. A turn that another one has replaced is over already. */
export function endTurn(sessionId: number, turnId: string, failure: string | null = null): void {
  const { changes } = getDatabase()
    .prepare(
      `UPDATE learning_sessions
       SET unanswered = CASE WHEN @failure IS NULL THEN NULL ELSE json_set(unanswered, '$.failure', @failure) END
       WHERE id = @sessionId AND ${TURN_ID} = @turnId`,
    )
    .run({ sessionId, turnId, failure });
  if (changes > 0) tellPages(sessionId);
}

/** Whether a class has the messages of which its closing cards were made. */
export function isCarded({ id, messages }: Pick<LearningSession, 'id' | 'messages'>): boolean {
  const count = getDatabase().prepare('SELECT carded_count FROM learning_sessions WHERE id = ?').pluck();
  return count.get(id) === messages.length;
}

export function markCarded(id: number, count: number): void {
  updateRow('learning_sessions', id, { carded_count: count });
}

export function keepTakenBack(sessionId: number, turns: readonly SessionMessage[]): void {
  updateRow('learning_sessions', sessionId, { taken_back: JSON.stringify(turns) });
}

/** What they have left stays for good, or is gone. */
export function forgetTakenBack(sessionId: number): void {
  const { changes } = getDatabase()
    .prepare('UPDATE learning_sessions SET taken_back = NULL WHERE id = ? AND taken_back IS NOT NULL')
    .run(sessionId);
  if (changes > 0) tellPages(sessionId);
}

/** Keeps a conversation as it was before the learner took back the message at an index and all after it. */
export function archiveMessages(
  session_id: number,
  messages: readonly SessionMessage[],
  recall_index: number,
): void {
  const kept = { session_id, recall_index, messages: JSON.stringify(messages) };
  insertRow('learning_message_archives', { ...kept, created_at: nowUnixSeconds() });
}

/** Writes only the fields that are given. */
export function updateSession(
  id: number,
  fields: Partial<
    Pick<LearningSession, 'current_lesson_id' | 'current_segment_id' | 'current_step_index' | 'mindmap_id'>
  >,
): void {
  updateRow('learning_sessions', id, fields);
}

/** What is taught from now on comes onto this map. */
export function moveSession(id: number, mindmapId: number): LearningSession | null {
  updateSession(id, { mindmap_id: mindmapId });
  tellPages(id);
  return getSession(id);
}

/** The learner himself is there. */
export function markAttended(id: number): void {
  updateRow('learning_sessions', id, { attended_at: nowUnixSeconds() });
}

/** One that has ended without the learner gets no time of completion: it can still be gone on with. */
export function closeSession(id: number, attended = true): void {
  updateRow('learning_sessions', id, {
    status: 'completed',
    completed_at: attended ? nowUnixSeconds() : null,
  });
  if (attended) markAttended(id);
  tellPages(id);
}

export function reopenSession(id: number): void {
  updateRow('learning_sessions', id, { status: 'active', completed_at: null });
  tellPages(id);
}

const tellPages = (session_id: number) => broadcast('learning:session-changed', { session_id });

function toSession({ messages, unanswered, taken_back, ...session }: SessionRow): LearningSession {
  return {
    ...withIsoTimes(session),
    messages: parseList(messages) as SessionMessage[],
    unanswered: parseOptional(unanswered),
    taken_back: parseList(taken_back) as SessionMessage[],
  };
}

function withIsoTimes<Session extends Stored<object>>(session: Session) {
  return {
    ...session,
    created_at: unixSecondsToIso(session.created_at),
    completed_at: session.completed_at ? unixSecondsToIso(session.completed_at) : null,
    attended_at: session.attended_at ? unixSecondsToIso(session.attended_at) : null,
  };
}
