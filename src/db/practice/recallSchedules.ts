/** When each node is to be recalled again, and the scores it was given. Both stay when it is deleted: it may come back. */
import type { Grade, Schedule } from '../../shared/records/flashcard.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { NodeRecallStatus, RecallDueItem, RecallSettlement } from '../../shared/records/recall.ts';
import { getDatabase } from '../index.ts';
import { mapStep } from '../maps/rows.ts';
import { nowUnixSeconds } from '../time.ts';

const NEVER_RECALLED: Schedule = {
  state: 0,
  stability: 0,
  difficulty: 0,
  repetitions: 0,
  lapses: 0,
  scheduled_days: 0,
  next_review: null,
  last_review: null,
};

const COLUMNS = Object.keys(NEVER_RECALLED);

export function getRecallSchedule(nodeId: number): Schedule {
  const row = getDatabase()
    .prepare(`SELECT ${COLUMNS.join(', ')} FROM node_recalls WHERE node_id = ?`)
    .get(nodeId);
  return (row as Schedule | undefined) ?? NEVER_RECALLED;
}

export function saveRecallSchedule(nodeId: number, schedule: Schedule): void {
  getDatabase()
    .prepare(
      `INSERT OR REPLACE INTO node_recalls (node_id, ${COLUMNS.join(', ')})
       VALUES (@nodeId, ${COLUMNS.map((column) => `@${column}`).join(', ')})`,
    )
    .run({ ...schedule, nodeId });
}

/** Each node shows its latest score. */
export function insertRecallScores(
  mindmapId: number,
  sessionId: number,
  settled: readonly RecallSettlement[],
): MapChange {
  const database = getDatabase();
  const now = nowUnixSeconds();
  const insert = database.prepare(
    `INSERT INTO recall_scores (node_id, mindmap_id, session_id, score, source, ok, gap, created_at)
     VALUES (@node_id, @mindmapId, @sessionId, @score, @source, @ok, @gap, @now)`,
  );
  const readScore = database.prepare('SELECT recall_score FROM nodes WHERE id = ?').pluck();
  const show = database.prepare('UPDATE nodes SET recall_score = ?, updated_at = ? WHERE id = ?');
  return mapStep(mindmapId, () => ({
    nodes: settled.flatMap(({ node_id: id, score, source, ok, gap }) => {
      insert.run({ node_id: id, mindmapId, sessionId, score, source, ok, gap, now });
      const before = readScore.get(id) as number | null | undefined;
      const isThere = show.run(score, now, id).changes > 0;
      return isThere ? { id, before: { recall_score: before! }, after: { recall_score: score } } : [];
    }),
  }));
}

const STATUS = `r.node_id, r.next_review,
  (SELECT COUNT(*) FROM recall_attempts WHERE node_id = r.node_id) AS attempts,
  (SELECT rating FROM recall_attempts WHERE node_id = r.node_id ORDER BY id DESC LIMIT 1) AS last_rating`;

/** Those without a time first, then the longest overdue. */
export function listDueRecalls(limit: number, nodeId: number | null = null): RecallDueItem[] {
  const rows = getDatabase()
    .prepare(
      `SELECT ${STATUS}, n.title, n.mindmap_id, m.title AS mindmap_title,
         COALESCE((SELECT title FROM nodes WHERE id = n.parent_id), '') AS parent_title
       FROM node_recalls r JOIN nodes n ON n.id = r.node_id JOIN mindmaps m ON m.id = n.mindmap_id
       WHERE (r.next_review IS NULL OR r.next_review <= @now) ${nodeId ? 'AND r.node_id = @nodeId' : ''}
       ORDER BY r.next_review LIMIT @limit`,
    )
    .all({ now: nowUnixSeconds(), nodeId, limit });
  return (rows as RecallDueItem[]).map(withSoundRating);
}

/** The nodes of a map that were ever recalled. */
export function listRecallStatus(mindmapId: number): NodeRecallStatus[] {
  const rows = getDatabase()
    .prepare(
      `SELECT ${STATUS} FROM node_recalls r WHERE r.node_id IN (SELECT id FROM nodes WHERE mindmap_id = ?)`,
    )
    .all(mindmapId);
  return (rows as NodeRecallStatus[]).map(withSoundRating);
}

/** When each recalled node is due; null = at once. */
export function recallTimes(): (number | null)[] {
  const times = getDatabase()
    .prepare('SELECT next_review FROM node_recalls WHERE node_id IN (SELECT id FROM nodes)')
    .pluck()
    .all();
  return times as (number | null)[];
}

function withSoundRating<Status extends NodeRecallStatus>(status: Status): Status {
  const isGrade = [1, 2, 3, 4].includes(status.last_rating as Grade);
  return { ...status, last_rating: isGrade ? status.last_rating : null };
}
