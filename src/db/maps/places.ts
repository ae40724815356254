/** A node's place in the tree: its parent, its level and its place among its siblings, with the line that shows it. */
import type { RowChange, StoredNode } from '../../shared/records/mapChange.ts';
import type { MindmapEdge, MindmapNode } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import {
  insertEdge,
  removeEdges,
  shiftLevelsBelow,
  type Written,
  writeEdgeSource,
  writeNode,
} from './rows.ts';

export type Place = Pick<MindmapNode, 'parent_id' | 'level' | 'sort_order'>;
export type PlacedNode = Place & Pick<MindmapNode, 'id' | 'mindmap_id'>;

const PLACES = `SELECT id, mindmap_id, parent_id, COALESCE(level, 0) AS level, COALESCE(sort_order, 0) AS sort_order
  FROM nodes`;

/** Fails when another device has deleted the node. */
export function readPlace(id: number): PlacedNode {
  const place = getDatabase().prepare(`${PLACES} WHERE id = ?`).get(id);
  if (!place) throw new Error('这个节点已经不在了');
  return place as PlacedNode;
}

function readPlaces(ids: readonly number[]): PlacedNode[] {
  const places = getDatabase().prepare(`${PLACES} WHERE id IN (SELECT value FROM json_each(?))`);
  return places.all(JSON.stringify(ids)) as PlacedNode[];
}

export function childrenOf(parentId: number | null): PlacedNode[] {
  const children = getDatabase()
    .prepare(`${PLACES} WHERE parent_id = ? ORDER BY sort_order, id`)
    .all(parentId);
  return children as PlacedNode[];
}

export function lastPlaceUnder(parent: Pick<PlacedNode, 'id' | 'level'>): Place {
  const sort_order = getDatabase()
    .prepare('SELECT COALESCE(MAX(sort_order) + 1, 0) FROM nodes WHERE parent_id = ?')
    .pluck()
    .get(parent.id) as number;
  return { parent_id: parent.id, level: parent.level + 1, sort_order };
}

/** Everything below the node moves by as many levels as the node itself. */
export function placeNode(id: number, place: Place): Written<StoredNode> {
  const { level } = readPlace(id);
  const change = writeNode({ id, ...place })!;
  if (place.level !== level) shiftLevelsBelow(id, place.level - level);
  return change;
}

/** Lets the line to each node begin at its parent. The plus keeps the search off the lines of the whole map. */
export function linkToParents(mindmapId: number, ids: readonly number[]): RowChange<MindmapEdge>[] {
  const lines = getDatabase()
    .prepare(
      `SELECT id, source_node_id, target_node_id FROM edges WHERE +mindmap_id = ? AND edge_type = 'parent_child'
         AND target_node_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    )
    .all(mindmapId, JSON.stringify(ids)) as Pick<MindmapEdge, 'id' | 'source_node_id' | 'target_node_id'>[];
  const linesTo = new Map(ids.map((id) => [id, [] as typeof lines]));
  for (const line of lines) linesTo.get(line.target_node_id)!.push(line);

  return readPlaces(ids).flatMap(({ id, parent_id }) => {
    const own = linesTo.get(id)!;
    const right = own.find((line) => line.source_node_id === parent_id);
    if (parent_id === null || right)
      return removeEdges(own.flatMap((line) => (line === right ? [] : line.id)));
    const [first, ...others] = own;
    const line = first
      ? writeEdgeSource(first.id, parent_id)
      : insertEdge({ mindmap_id: mindmapId, source_node_id: parent_id, target_node_id: id });
    return [line, ...removeEdges(others.map((each) => each.id))];
  });
}
