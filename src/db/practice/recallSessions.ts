/** Recalls with the coach, under way and ended: what there is to recall, and all that was said. */
import type { RecallMistake, RecallPoint, RecallTurn } from '../../shared/records/recall.ts';
import { getDatabase } from '../index.ts';
import { parseList } from '../storedJson.ts';
import { nowUnixSeconds } from '../time.ts';
import { insertRow, updateRow } from '../writeRows.ts';

export interface StoredRecall {
  id: number;
  node_id: number;
  mindmap_id: number;
  points: RecallPoint[];
  /** The points recalled so far, by their ids. */
  lit: string[];
  wrong: RecallMistake[];
  turns: RecallTurn[];
  status: 'running' | 'graded' | 'abandoned';
  agent_id: number | null;
}

type Lists = Pick<StoredRecall, 'points' | 'lit' | 'wrong' | 'turns'>;
type RecallRow = Omit<StoredRecall, keyof Lists> & Record<keyof Lists, string>;

export function getRecall(id: number): StoredRecall | null {
  return readRecall('id = ?', id);
}

export function findRunningRecall(nodeId: number): StoredRecall | null {
  return readRecall(`node_id = ? AND status = 'running' ORDER BY id DESC LIMIT 1`, nodeId);
}

export function insertRecall(
  recall: Pick<StoredRecall, 'node_id' | 'mindmap_id' | 'points' | 'agent_id'>,
): StoredRecall {
  const row = { ...recall, points: JSON.stringify(recall.points), created_at: nowUnixSeconds() };
  return getRecall(insertRow('recall_sessions', row))!;
}

/** Writes only the lists that are given. */
export function updateRecall(id: number, lists: Partial<Lists>): void {
  const texts = Object.entries(lists).map(([name, list]) => [name, JSON.stringify(list)]);
  updateRow('recall_sessions', id, Object.fromEntries(texts));
}

/** False when it had ended already. */
export function endRecall(id: number, status: 'graded' | 'abandoned', attemptId?: number): boolean {
  const { changes } = getDatabase()
    .prepare(
      `UPDATE recall_sessions SET status = ?, attempt_id = ?, ended_at = ? WHERE id = ? AND status = 'running'`,
    )
    .run(status, attemptId ?? null, nowUnixSeconds(), id);
  return changes > 0;
}

function readRecall(condition: string, value: number): StoredRecall | null {
  const row = getDatabase()
    .prepare(
      `SELECT id, node_id, mindmap_id, points, lit, wrong, turns, status, agent_id FROM recall_sessions
       WHERE ${condition}`,
    )
    .get(value) as RecallRow | undefined;
  return row
    ? {
        ...row,
        points: parseList(row.points) as RecallPoint[],
        lit: parseList(row.lit) as string[],
        wrong: parseList(row.wrong) as RecallMistake[],
        turns: parseList(row.turns) as RecallTurn[],
      }
    : null;
}
