/** How a page opens a map: without its decks first, which weigh more than all the rest. */
import type { LightNode, OpenedMindmap, StoredDeck } from '../../shared/records/mindmap.ts';
import { packRecords } from '../../shared/records/packedRecords.ts';
import { getDatabase } from '../index.ts';
import { CLOSED_CARD_COLUMNS } from '../schema/maps.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';
import { getMindmap, listEdges } from './mindmaps.ts';
import { mapNodeRow, type NodeRow } from './records.ts';

export function openMindmap(id: number): OpenedMindmap | null {
  const mindmap = getMindmap(id);
  return mindmap && { mindmap, nodes: packRecords(listLightNodes(id)), edges: packRecords(listEdges(id)) };
}

export function listLightNodes(mindmapId: number): LightNode[] {
  const rows = getDatabase()
    .prepare(
      `SELECT ${CLOSED_CARD_COLUMNS.join(', ')}, description <> '' AS has_deck FROM nodes
       WHERE mindmap_id = ? ORDER BY sort_order, id`,
    )
    .all(mindmapId) as (NodeRow & { has_deck: number | null })[];
  return rows.map((row) => ({ ...mapNodeRow(row), description: row.has_deck ? null : '' }));
}

export function getDecks(nodeIds: readonly number[]): StoredDeck[] {
  const now = nowUnixSeconds();
  const rows = getDatabase()
    .prepare('SELECT id, description, updated_at FROM nodes WHERE id IN (SELECT value FROM json_each(?))')
    .all(JSON.stringify(nodeIds)) as { id: number; description: string | null; updated_at: number }[];
  return rows.map(({ id, description, updated_at }) => ({
    id,
    description: description ?? '',
    written_at: updated_at < now ? unixSecondsToIso(updated_at) : '',
  }));
}
