/** Undo and redo: a step the other way round, as far as the map of today still has room for it. */
import type { MapChange, RowChange, StoredNode } from '../../shared/records/mapChange.ts';
import type { MindmapEdge } from '../../shared/records/mindmap.ts';
import { childrenInMapOrder } from '../../shared/tree.ts';
import { getDatabase } from '../index.ts';
import { getMindmap, listEdges } from './mindmaps.ts';
import { linkToParents, type Place, placeNode } from './places.ts';
import {
  canHangUnder,
  mapStep,
  removeBranches,
  restoreEdges,
  restoreNodes,
  type Written,
  writeNode,
} from './rows.ts';

/** The parent of every node that is on the map now. */
type Parents = ReadonlyMap<number, number | null>;

/**
 * Whatever another device has deleted since is passed over, and so is what would have no place on the map any more.
 * Nodes that the step had made go with all that has come below them. Taking back what this gives makes the step again.
 */
export function takeBack({ mindmap_id, nodes, edges }: MapChange): MapChange {
  if (!getMindmap(mindmap_id)) throw new Error('这张思维导图已经不在了');
  return mapStep(mindmap_id, () => {
    const restored = restoreNodes(restorable(readParents(mindmap_id), nodes.flatMap(deletedRow)));
    const parents = readParents(mindmap_id);
    // Backwards, since one step can have written on a card twice.
    const written = nodes
      .toReversed()
      .flatMap(({ id, before, after }) => (before && after && parents.has(id) ? writeBack(id, before) : []));
    const placed = written.filter(({ before }) => before.parent_id !== undefined);
    const lines = restoreEdges(fitting(mindmap_id, edges.flatMap(deletedRow)));
    const links = linkToParents(
      mindmap_id,
      [...restored, ...placed].map((node) => node.id),
    );
    const removed = removeBranches(
      mindmap_id,
      nodes.flatMap(({ id, before }) => (before ? [] : id)),
    );
    return {
      nodes: [...restored, ...written, ...removed.nodes],
      edges: [...lines, ...links, ...removed.edges],
    };
  });
}

const deletedRow = <Row>({ before, after }: RowChange<Row>): Row[] => (after ? [] : [before as Row]);

/** Parents first. What would hang below nothing, or in a loop, nobody could ever see. */
function restorable(parents: Parents, deleted: StoredNode[]): StoredNode[] {
  const missing = deleted.filter((node) => !parents.has(node.id));
  const found = missing.filter(({ parent_id }) => parent_id === null || parents.has(parent_id));
  for (const node of found) found.push(...(childrenInMapOrder(missing, node.id) as StoredNode[]));
  return found;
}

function writeBack(id: number, before: Partial<StoredNode>): Written<StoredNode>[] {
  const { title, content, description, collapsed, parent_id, level, sort_order } = before;
  if (parent_id === undefined) {
    return [writeNode({ id, title, content, description, collapsed, sort_order })!];
  }
  // A place is always noted whole.
  const place = { parent_id, level, sort_order } as Place;
  return parent_id === null || canHangUnder(parent_id, id) ? [placeNode(id, place)] : [];
}

/** The lines with both ends on the map, except those from a parent that a card no longer has. */
function fitting(mindmapId: number, deleted: MindmapEdge[]): MindmapEdge[] {
  const parents = readParents(mindmapId);
  const present = new Set(listEdges(mindmapId).map((edge) => edge.id));
  return deleted.filter(({ id, source_node_id: source, target_node_id: target, edge_type }) => {
    if (present.has(id) || !parents.has(source) || !parents.has(target)) return false;
    return edge_type === 'cross_link' || parents.get(target) === source;
  });
}

function readParents(mindmapId: number): Parents {
  const rows = getDatabase()
    .prepare('SELECT id, parent_id FROM nodes WHERE mindmap_id = ?')
    .raw()
    .all(mindmapId);
  return new Map(rows as [number, number | null][]);
}
