/** Puts the whole tree of a map into another order, in one step. */
import type { MapChange, RowChange, StoredNode } from '../../shared/records/mapChange.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { updateMindmap } from './mindmaps.ts';
import { linkToParents } from './places.ts';
import { insertNode, mapStep, writeNode } from './rows.ts';

const PLACE_FIELDS = ['parent_id', 'node_type', 'level', 'sort_order'] as const;
type Place = Pick<MindmapNode, (typeof PLACE_FIELDS)[number]>;

/** A node with its new place. A negative id stands for a node that is still to be made. */
type Placement = Place & Pick<MindmapNode, 'id' | 'title'>;

/** Parents come before their children. Gives the ids under which the new nodes are stored, too. */
export function rearrange(mindmapId: number, placements: readonly Placement[]) {
  const stored = readPlaces(mindmapId);
  const ids = new Map<number, number>();
  const change: MapChange = mapStep(mindmapId, () => {
    const nodes = placements.flatMap(({ id, title, ...wanted }): RowChange<StoredNode>[] => {
      const place = { ...wanted, parent_id: ids.get(wanted.parent_id ?? 0) ?? null };
      if (id < 0) {
        const made = insertNode({ mindmap_id: mindmapId, title, ...place });
        ids.set(id, made.id);
        return [made];
      }
      ids.set(id, id);
      const before = stored.get(id)!;
      if (PLACE_FIELDS.every((field) => place[field] === before[field])) return [];
      return [writeNode({ id, ...place, pos_x: 0, pos_y: 0 })!];
    });
    updateMindmap({ id: mindmapId });
    return { nodes, edges: linkToParents(mindmapId, [...ids.values()]) };
  });
  return { change, ids };
}

function readPlaces(mindmapId: number): Map<number, Place> {
  const rows = getDatabase()
    .prepare(`SELECT id, ${PLACE_FIELDS.join(', ')} FROM nodes WHERE mindmap_id = ?`)
    .all(mindmapId) as (Place & { id: number })[];
  return new Map(rows.map((row) => [row.id, row]));
}
