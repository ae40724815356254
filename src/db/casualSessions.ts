/** Casual chats: each belongs to a map and keeps all that was said in it. */
import { broadcast } from '../base/events.ts';
import type {
  CasualMessage,
  CasualSession,
  CasualSessionEntry,
  UnansweredWords,
} from '../shared/records/casual.ts';
import type { FiledWords } from '../shared/records/mapChange.ts';
import { getDatabase } from './index.ts';
import { parseList, parseOptional } from './storedJson.ts';
import { nowUnixSeconds, unixSecondsToIso } from './time.ts';
import { insertRow, updateRow } from './writeRows.ts';

type Stored<Session> = Omit<Session, 'created_at' | 'updated_at'> & {
  created_at: number;
  updated_at: number;
};
type JsonField = 'messages' | 'unanswered' | 'filed';
type SessionRow = Stored<Omit<CasualSession, JsonField>> & Record<JsonField, string | null>;

type SessionChange = Partial<
  Pick<CasualSession, 'title' | 'status' | 'wrapup_count' | 'lesson_id' | JsonField>
>;

type FiledMessages = Extract<FiledWords, { chat: number }>;

/** The latest first. */
export function listCasualSessions(mindmapId: number): CasualSessionEntry[] {
  const rows = getDatabase()
    .prepare(
      `SELECT id, mindmap_id, title, status, created_at, updated_at FROM casual_sessions WHERE mindmap_id = ?
       ORDER BY updated_at DESC, id DESC`,
    )
    .all(mindmapId);
  return (rows as Stored<CasualSessionEntry>[]).map(withIsoTimes);
}

export function insertCasualSession(
  session: Pick<CasualSession, 'mindmap_id' | 'agent_id' | 'lesson_id'>,
): CasualSession {
  const now = nowUnixSeconds();
  const created = getCasualSession(
    insertRow('casual_sessions', { ...session, created_at: now, updated_at: now }),
  )!;
  tellPages(created);
  return created;
}

export function getCasualSession(id: number): CasualSession | null {
  const row = getDatabase()
    .prepare(
      `SELECT c.*, COALESCE(l.title, '') AS lesson_title FROM casual_sessions c
       LEFT JOIN learning_lessons l ON l.id = c.lesson_id WHERE c.id = ?`,
    )
    .get(id) as SessionRow | undefined;
  return row ? toSession(row) : null;
}

/** Null when the chat is gone. */
export function updateCasualSession(id: number, change: SessionChange): CasualSession | null {
  const fields = Object.entries(change).map(([column, value]) => [
    column,
    typeof value === 'object' && value !== null ? JSON.stringify(value) : value,
  ]);
  updateRow('casual_sessions', id, { ...Object.fromEntries(fields), updated_at: nowUnixSeconds() });
  const session = getCasualSession(id);
  if (session) tellPages(session);
  return session;
}

/** As long as nobody has filed more of the chat since. */
export function markMessagesFiled({ chat, from, to, isFiled }: FiledMessages): void {
  const [before, after] = isFiled ? [from, to] : [to, from];
  const session = getCasualSession(chat);
  if (session?.wrapup_count !== before) return;
  // What was said meanwhile waits for the next time.
  const status = after < session.messages.length ? 'active' : 'closed';
  updateCasualSession(chat, { wrapup_count: after, status, filed: null });
}

/** Adds to what was said by now, so that two turns at once lose nothing of each other. */
export function appendCasualMessages(
  id: number,
  added: readonly CasualMessage[],
  change: Pick<SessionChange, 'title'> = {},
): CasualSession | null {
  const { messages = [], unanswered = null } = getCasualSession(id) ?? {};
  const isAnswered = added.some(({ content }) => content === unanswered?.text);
  return updateCasualSession(id, {
    ...change,
    messages: [...messages, ...added],
    status: 'active',
    ...(isAnswered && { unanswered: null }),
  });
}

/** Null once they are back in a text box. What was said after them stays. */
export function changeUnanswered(id: number, text: string, next: UnansweredWords | null): void {
  if (getCasualSession(id)?.unanswered?.text === text) updateCasualSession(id, { unanswered: next });
}

export function deleteCasualSession(id: number): void {
  const session = getCasualSession(id);
  getDatabase().prepare('DELETE FROM casual_sessions WHERE id = ?').run(id);
  if (session) tellPages(session);
}

/** To be called with every write: each page shows the chats as they are. */
function tellPages({ id, mindmap_id }: Pick<CasualSession, 'id' | 'mindmap_id'>): void {
  broadcast('casual:changed', { session_id: id, mindmap_id });
}

/** Chats that were begun without a word. One that was given a name is wanted. */
export function deleteSilentCasualSessions(): void {
  getDatabase().exec(
    "DELETE FROM casual_sessions WHERE messages = '[]' AND unanswered IS NULL AND title = ''",
  );
}

/** A damaged conversation must not keep its chat from being opened, renamed or deleted. */
function toSession({ messages, unanswered, filed, ...row }: SessionRow): CasualSession {
  return {
    ...withIsoTimes(row),
    messages: parseList(messages) as CasualMessage[],
    unanswered: parseOptional(unanswered),
    filed: parseOptional(filed),
  };
}

function withIsoTimes<Session extends Stored<object>>(session: Session) {
  return {
    ...session,
    created_at: unixSecondsToIso(session.created_at),
    updated_at: unixSecondsToIso(session.updated_at),
  };
}
