/** What was asked in review, and what the learner has handed in with it. A thread holds the questions on one subject. */
import type {
  MaterialHead,
  ReviewMaterial,
  ReviewMessage,
  StoredMaterial,
} from '../../shared/records/reviewQuestion.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds } from '../time.ts';
import { insertRow } from '../writeRows.ts';

/** A card or a node: one of the two is null. */
export interface SubjectIds {
  card_id: number | null;
  node_id: number | null;
}

const IS_SUBJECT = 'card_id IS @card_id AND node_id IS @node_id';
/** What an earlier round has left unfiled belongs to this one. */
const IN_ROUND = '(s.round_id = @round_id OR s.round_id < @round_id AND s.synced_at IS NULL)';

/** The questions on one subject in one round of review, until they are filed into the map. */
export interface ReviewThread extends SubjectIds {
  id: number;
  round_id: number;
  agent_id: number | null;
}

/** Threads that were not filed yet, the newest first. */
export function listOpenThreads(subject: SubjectIds, round_id: number): ReviewThread[] {
  return getDatabase()
    .prepare(
      `SELECT id, card_id, node_id, round_id, agent_id FROM review_sessions
       WHERE ${IS_SUBJECT} AND round_id <= @round_id AND synced_at IS NULL ORDER BY id DESC`,
    )
    .all({ ...subject, round_id }) as ReviewThread[];
}

export function insertThread(
  thread: Omit<ReviewThread, 'id'> & {
    course_id: number | null;
    segment_id: number | null;
    /** The class in which the card was made. */
    lesson_session_id: number | null;
  },
): number {
  return insertRow('review_sessions', { ...thread, started_at: nowUnixSeconds() });
}

export function markThreadsFiled(ids: readonly number[], isFiled = true): void {
  getDatabase()
    .prepare('UPDATE review_sessions SET synced_at = ? WHERE id IN (SELECT value FROM json_each(?))')
    .run(isFiled ? nowUnixSeconds() : null, JSON.stringify(ids));
}

interface Exchange extends SubjectIds {
  session_id: number;
  course_id: number | null;
  segment_id: number | null;
  question: string;
  answer: string;
  materials: readonly ReviewMaterial[];
}

export function insertExchange({ question, answer, materials, ...of }: Exchange): void {
  const last = getDatabase()
    .prepare(`SELECT MAX(created_at) FROM review_messages WHERE ${IS_SUBJECT}`)
    .pluck()
    .get(of) as number | null;
  // Every answer comes a second after its question: the next question must not get between them.
  const at = Math.max(nowUnixSeconds(), last ?? 0);
  const { course_id, segment_id, ...thread } = of;
  storeTogether(() => {
    const message_id = insertRow('review_messages', {
      ...of,
      role: 'user',
      content: question,
      created_at: at,
    });
    for (const { kind, title, text } of materials) {
      const material = { kind, title, content: text, chars: text.length };
      insertRow('review_materials', { ...thread, ...material, message_id, created_at: at });
    }
    insertRow('review_messages', { ...of, role: 'assistant', content: answer, created_at: at + 1 });
  });
}

/** The last words on a subject, of all rounds, oldest first. */
export function listConversation(
  subject: SubjectIds,
  limit: number,
): Pick<ReviewMessage, 'role' | 'content'>[] {
  const rows = getDatabase()
    .prepare(
      `SELECT role, content FROM review_messages WHERE ${IS_SUBJECT} ORDER BY created_at DESC, id DESC LIMIT @limit`,
    )
    .all({ ...subject, limit }) as Pick<ReviewMessage, 'role' | 'content'>[];
  return rows.reverse();
}

interface MessageFilter extends Partial<SubjectIds> {
  round_id?: number | null;
}

/** Subject by subject, the nodes first, each in the order of time. */
export function listReviewMessages(
  { round_id, card_id, node_id }: MessageFilter,
  unfiledOnly = false,
): ReviewMessage[] {
  const conditions = [
    'TRUE',
    round_id && IN_ROUND,
    card_id && 'm.card_id = @card_id',
    node_id && 'm.node_id = @node_id',
    unfiledOnly && 's.id IS NOT NULL AND s.synced_at IS NULL',
  ].filter(Boolean);
  const messages = getDatabase()
    .prepare(
      `SELECT m.id, m.card_id, m.node_id, m.session_id, s.agent_id, m.role, m.content, m.created_at,
         COALESCE(f.front, '') AS card_front, f.node_id AS card_node_id, COALESCE(n.title, '') AS node_title,
         COALESCE(l.title, '') AS lesson_title, COALESCE(g.title, '') AS segment_title,
         COALESCE(c.name, '') AS course_name, COALESCE(n.mindmap_id, fn.mindmap_id, ls.mindmap_id) AS mindmap_id
       FROM review_messages m
       LEFT JOIN review_sessions s ON s.id = m.session_id
       LEFT JOIN flashcards f ON f.id = m.card_id
       LEFT JOIN nodes n ON n.id = m.node_id
       LEFT JOIN nodes fn ON fn.id = f.node_id
       LEFT JOIN learning_lessons l ON l.id = f.lesson_id
       LEFT JOIN learning_segments g ON g.id = f.segment_id
       LEFT JOIN learning_courses c ON c.id = m.course_id
       LEFT JOIN learning_sessions ls ON ls.id = s.lesson_session_id
       WHERE ${conditions.join(' AND ')}
       ORDER BY COALESCE(m.card_id, -1), COALESCE(m.node_id, -1), m.created_at, m.id`,
    )
    .all({ round_id, card_id, node_id }) as ReviewMessage[];
  const materials = materialsByMessage(messages);
  return messages.map((message) => {
    const own = materials.get(message.id);
    return own ? { ...message, materials: own } : message;
  });
}

function materialsByMessage(messages: readonly ReviewMessage[]): Map<number, MaterialHead[]> {
  const rows = getDatabase()
    .prepare(
      `SELECT message_id, id, kind, title, chars FROM review_materials
       WHERE message_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    )
    .all(JSON.stringify(messages.map(({ id }) => id))) as (MaterialHead & { message_id: number })[];
  const byMessage = new Map<number, MaterialHead[]>();
  for (const { message_id, ...material } of rows) {
    byMessage.set(message_id, [...(byMessage.get(message_id) ?? []), material]);
  }
  return byMessage;
}

/** Of a subject in a round. An id that is missing matches nothing. */
export function listMaterials(
  { card_id = null, node_id = null }: Partial<SubjectIds>,
  round_id: number,
): StoredMaterial[] {
  const rows = getDatabase()
    .prepare(
      `SELECT m.id, m.session_id, m.card_id, m.node_id, m.message_id, m.kind, m.title, m.chars, m.created_at,
         s.synced_at IS NOT NULL AS filed
       FROM review_materials m JOIN review_sessions s ON s.id = m.session_id
       WHERE ${IN_ROUND} AND (m.card_id = @card_id OR m.node_id = @node_id) ORDER BY m.id`,
    )
    .all({ card_id, node_id, round_id }) as (Omit<StoredMaterial, 'filed'> & { filed: number })[];
  return rows.map((row) => ({ ...row, filed: row.filed === 1 }));
}

/** The texts that came with the questions of these threads. */
export function readMaterialsOf(threadIds: readonly number[]): (ReviewMaterial & SubjectIds)[] {
  return getDatabase()
    .prepare(
      `SELECT card_id, node_id, kind, title, content AS text FROM review_materials
       WHERE session_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    )
    .all(JSON.stringify(threadIds)) as (ReviewMaterial & SubjectIds)[];
}

export function deleteMaterial(id: number): void {
  getDatabase().prepare('DELETE FROM review_materials WHERE id = ?').run(id);
}
