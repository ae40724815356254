/** What a model has said about the exam points that a node's cards ask, and the nodes that have no cards. */
import type { CoverageRecord } from '../../shared/records/flashcard.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { parseTextList } from '../storedJson.ts';
import { replaceRow } from '../writeRows.ts';
import { uniquePositiveIds } from './flashcards.ts';

type CoverageRow = Omit<CoverageRecord, 'covered' | 'missing' | 'stale'> & {
  covered: string;
  missing: string;
  cards: number;
};

/** Nodes that were never judged are missing. */
export function listCoverage(nodeIds: unknown): CoverageRecord[] {
  const rows = getDatabase()
    .prepare(
      `SELECT c.*, (SELECT COUNT(*) FROM flashcards WHERE node_id = c.node_id) AS cards
       FROM node_coverage c WHERE c.node_id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(uniquePositiveIds(nodeIds))) as CoverageRow[];
  return rows.map(({ cards, covered, missing, ...row }) => ({
    ...row,
    covered: parseTextList(covered),
    missing: parseTextList(missing),
    stale: cards !== row.cards_at,
  }));
}

/** By node, how many exam points no card asks. For a whole map, where the points themselves would take long to read. */
export function countCoverageGaps(mindmapId: number): Map<number, { missing: number; stale: boolean }> {
  const rows = getDatabase()
    .prepare(
      `SELECT node_id, CASE WHEN json_valid(missing) THEN json_array_length(missing) ELSE 0 END,
         cards_at <> (SELECT COUNT(*) FROM flashcards WHERE node_id = c.node_id)
       FROM node_coverage c WHERE node_id IN (SELECT id FROM nodes WHERE mindmap_id = ?)`,
    )
    .raw()
    .all(mindmapId) as [number, number, number][];
  return new Map(rows.map(([node_id, missing, stale]) => [node_id, { missing, stale: stale === 1 }]));
}

export function saveCoverage({ covered, missing, ...record }: Omit<CoverageRecord, 'stale'>): void {
  replaceRow('node_coverage', {
    ...record,
    covered: JSON.stringify(covered),
    missing: JSON.stringify(missing),
  });
}

export type NodeSummary = Pick<MindmapNode, 'id' | 'title' | 'content'>;

/** Those that want cards and have none, the ends of the branches first. The root is no knowledge point. */
export function listNodesWithoutCards(mindmapId: number): NodeSummary[] {
  const rows = getDatabase()
    .prepare(
      `SELECT n.id, n.title, COALESCE(n.content, '') AS content FROM nodes n
       WHERE n.mindmap_id = ?
         AND n.id NOT IN (SELECT id FROM nodes WHERE node_type = 'root')
         AND n.id NOT IN (SELECT id FROM nodes WHERE no_cards <> 0)
         AND NOT EXISTS (SELECT 1 FROM flashcards WHERE node_id = n.id)
       ORDER BY EXISTS (SELECT 1 FROM nodes WHERE parent_id = n.id), n.id`,
    )
    .all(mindmapId);
  return rows as NodeSummary[];
}
