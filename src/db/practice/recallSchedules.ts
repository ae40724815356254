/** When each node is to be recalled again, and the scores it was given. Both stay when it is deleted: it may come back. */
import type { Grade, Schedule } from '../../shared/records/flashcard.ts';
import type { MapChange, StoredNode } from '../../shared/records/mapChange.ts';
import type { NodeRecallStatus, RecallDueItem, RecallSettlement } from '../../shared/records/recall.ts';
import { getDatabase } from '../index.ts';
import { mapStep, type Written } from '../maps/rows.ts';
import { parseOptional } from '../storedJson.ts';
import { nowUnixSeconds } from '../time.ts';
import { insertRow, replaceRow, updateRow } from '../writeRows.ts';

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
  return findSchedule(nodeId) ?? NEVER_RECALLED;
}

function findSchedule(nodeId: number): Schedule | undefined {
  return getDatabase()
    .prepare(`SELECT ${COLUMNS.join(', ')} FROM node_recalls WHERE node_id = ?`)
    .get(nodeId) as Schedule | undefined;
}

export function saveRecallSchedule(nodeId: number, schedule: Schedule): void {
  replaceRow('node_recalls', { ...schedule, node_id: nodeId });
}

/** How a node was before a recall: without a schedule when it had never been recalled. */
interface NodeBefore {
  score: number | null;
  schedule?: Schedule;
}

/** Each node shows its latest score. To be called before its schedule moves on. */
export function insertRecallScores(
  mindmap_id: number,
  session_id: number,
  settled: readonly RecallSettlement[],
): MapChange {
  return mapStep(mindmap_id, () => ({
    nodes: settled.flatMap(({ node_id, score, source, ok, gap }) => {
      const shown = showScore(node_id, score);
      const before: NodeBefore = {
        score: shown[0]?.before.recall_score ?? null,
        schedule: findSchedule(node_id),
      };
      const settlement = { node_id, score, source, ok, gap, before: JSON.stringify(before) };
      insertRow('recall_scores', { ...settlement, mindmap_id, session_id, created_at: nowUnixSeconds() });
      return shown;
    }),
  }));
}

/** Null for a recall that has scored nothing. */
export function lastScoredAt({ id, mindmap_id }: { id: number; mindmap_id: number }): number | null {
  const time = getDatabase()
    .prepare('SELECT MAX(created_at) FROM recall_scores WHERE mindmap_id = ? AND session_id = ?')
    .pluck()
    .get(mindmap_id, id);
  return time as number | null;
}

/** Gives nodes back what a recall has changed of them, where nothing has graded them since. */
export function takeBackRecallScores(mindmapId: number, sessionId: number): MapChange {
  const database = getDatabase();
  return mapStep(mindmapId, () => {
    const scores = database
      .prepare('DELETE FROM recall_scores WHERE mindmap_id = ? AND session_id = ? RETURNING node_id, before')
      .all(mindmapId, sessionId) as { node_id: number; before: string | null }[];
    return {
      nodes: scores.flatMap(({ node_id, before }) => {
        const known = parseOptional<NodeBefore>(before);
        // Scores of earlier versions don't know it.
        if (!known) return [];
        const { score, schedule } = known;
        // Every grade is one repetition more.
        const graded = getRecallSchedule(node_id).repetitions - (schedule?.repetitions ?? 0);
        if (graded !== 1) return [];
        if (schedule) saveRecallSchedule(node_id, schedule);
        else database.prepare('DELETE FROM node_recalls WHERE node_id = ?').run(node_id);
        return showScore(node_id, score);
      }),
    };
  });
}

/** Nothing for a node that is gone. */
function showScore(id: number, recall_score: number | null): Written<StoredNode>[] {
  const before = getDatabase().prepare('SELECT recall_score FROM nodes WHERE id = ?').get(id);
  if (!before) return [];
  updateRow('nodes', id, { recall_score, updated_at: nowUnixSeconds() });
  return [{ id, before: before as Partial<StoredNode>, after: { recall_score } }];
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
