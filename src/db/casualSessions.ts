/** Casual chats: each belongs to a map and keeps all that was said in it. */

import type { CasualMessage, CasualSession, CasualSessionEntry } from '../shared/records/casual.ts';
import { getDatabase } from './index.ts';
import { parseList } from './storedJson.ts';
import { nowUnixSeconds, unixSecondsToIso } from './time.ts';

type Stored<Session> = Omit<Session, 'created_at' | 'updated_at'> & {
  created_at: number;
  updated_at: number;
};
type SessionRow = Stored<Omit<CasualSession, 'messages'>> & { messages: string };

type SessionChange = Partial<
  Pick<SessionRow, 'title' | 'status' | 'messages' | 'wrapup_count' | 'lesson_id'>
>;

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
  const { lastInsertRowid } = getDatabase()
    .prepare(
      `INSERT INTO casual_sessions (mindmap_id, agent_id, lesson_id, created_at, updated_at)
       VALUES (@mindmap_id, @agent_id, @lesson_id, @now, @now)`,
    )
    .run({ ...session, now: nowUnixSeconds() });
  return getCasualSession(Number(lastInsertRowid))!;
}

export function getCasualSession(id: number): CasualSession | null {
  const row = getDatabase()
    .prepare(
      `SELECT c.*, COALESCE(l.title, '') AS lesson_title FROM casual_sessions c
       LEFT JOIN learning_lessons l ON l.id = c.lesson_id WHERE c.id = ?`,
    )
    .get(id) as SessionRow | undefined;
  return row ? { ...withIsoTimes(row), messages: parseMessages(row.messages) } : null;
}

/** Null when the chat is gone. */
export function updateCasualSession(id: number, change: SessionChange): CasualSession | null {
  const assignments = Object.keys(change).map((column) => `${column} = @${column}`);
  getDatabase()
    .prepare(`UPDATE casual_sessions SET ${assignments.join(', ')}, updated_at = @now WHERE id = @id`)
    .run({ ...change, now: nowUnixSeconds(), id });
  return getCasualSession(id);
}

/** Adds to what was said by now, so that two turns at once lose nothing of each other. */
export function appendCasualMessages(
  id: number,
  added: readonly CasualMessage[],
  change: Pick<SessionChange, 'title'> = {},
): CasualSession | null {
  const session = getCasualSession(id);
  const messages = JSON.stringify([...(session?.messages ?? []), ...added]);
  return updateCasualSession(id, { ...change, messages, status: 'active' });
}

export function deleteCasualSession(id: number): void {
  getDatabase().prepare('DELETE FROM casual_sessions WHERE id = ?').run(id);
}

/** A damaged conversation must not keep its chat from being opened, renamed or deleted. */
const parseMessages = (json: string) => parseList(json) as CasualMessage[];

function withIsoTimes<Session extends Stored<object>>(session: Session) {
  return {
    ...session,
    created_at: unixSecondsToIso(session.created_at),
    updated_at: unixSecondsToIso(session.updated_at),
  };
}
