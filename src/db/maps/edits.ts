/**
 * The changes of a map's structure and texts, for the page and for every service that teaches or tidies. Each is one
 * step, judged by the map as it is now, and gives what it has changed.
 */
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { NewChild, NodeEdit, TreeItem } from '../../shared/records/mindmap.ts';
import {
  childrenOf,
  lastPlaceUnder,
  linkToParents,
  type Place,
  type PlacedNode,
  placeNode,
  readPlace,
} from './places.ts';
import {
  type Changed,
  canHangUnder,
  insertEdge,
  insertNode,
  mapStep,
  removeBranches,
  writeNode,
} from './rows.ts';

const NO_PLACE = '那里已经挂不上了：导图在别的设备上改过';
const OVERTAKEN = '这张卡刚在别处改过，再按保存会换掉那里写的';
const CARD_TEXTS = ['title', 'content', 'description'] as const;

/** Writes only the fields that are given. */
export function editNode({ over = {}, ...edit }: NodeEdit): MapChange {
  const { mindmap_id } = readPlace(edit.id);
  return mapStep(mindmap_id, () => {
    const written = writeNode(edit)!;
    const { before, after } = written;
    // Where the text stands already, the same call has come twice.
    const isOvertaken = (field: (typeof CARD_TEXTS)[number]) =>
      over[field] != null && before[field] !== over[field] && before[field] !== after[field];
    if (CARD_TEXTS.some(isOvertaken)) throw new Error(OVERTAKEN);
    return { nodes: [written] };
  });
}

/** Adds a last child. */
export function addChild(parentId: number, child: NewChild): MapChange {
  const parent = readPlace(parentId);
  return mapStep(parent.mindmap_id, () => newChild(parent, lastPlaceUnder(parent), child));
}

/** Hangs a whole tree below a node, after the children that it has. */
export function insertBelow(parentId: number, items: readonly TreeItem[]): MapChange {
  const parent = readPlace(parentId);
  return mapStep(parent.mindmap_id, () => newBranches(parent, items));
}

export function newBranches(parent: PlacedNode, items: readonly TreeItem[]): Changed {
  const first = lastPlaceUnder(parent);
  const pieces = items.flatMap(({ children = [], ...texts }, index): Changed[] => {
    const place = { ...first, sort_order: first.sort_order + index };
    const child = newChild(parent, place, { ...texts, node_type: children.length > 0 ? 'branch' : 'leaf' });
    return [child, newBranches(child.nodes[0].after, children)];
  });
  return { nodes: pieces.flatMap((piece) => piece.nodes), edges: pieces.flatMap((piece) => piece.edges) };
}

/** Hangs a node with its branch last below another one. */
export function moveBranch(id: number, parentId: number): MapChange {
  const node = readPlace(id);
  const parent = readPlace(parentId);
  if (!canHangUnder(parentId, id) || parent.mindmap_id !== node.mindmap_id) throw new Error(NO_PLACE);
  return mapStep(node.mindmap_id, () => {
    if (node.parent_id === parentId) return {};
    const moved = placeNode(id, lastPlaceUnder(parent));
    return { nodes: [moved], edges: linkToParents(node.mindmap_id, [id]) };
  });
}

/** Puts a node beside one of its siblings. */
export function reorder(id: number, siblingId: number, position: 'before' | 'after'): MapChange {
  const node = readPlace(id);
  const siblings = childrenOf(node.parent_id).filter((each) => each.id !== id);
  const index = siblings.findIndex((each) => each.id === siblingId);
  if (index < 0) throw new Error(NO_PLACE);
  siblings.splice(position === 'before' ? index : index + 1, 0, node);
  return mapStep(node.mindmap_id, () => ({
    nodes: siblings.flatMap((each, sort_order) =>
      each.sort_order === sort_order ? [] : writeNode({ id: each.id, sort_order })!,
    ),
  }));
}

/** Deletes nodes with everything below them. Those that are gone already are passed over. */
export function deleteBranches(mindmapId: number, ids: readonly number[]): MapChange {
  return mapStep(mindmapId, () => removeBranches(mindmapId, ids));
}

function newChild(parent: PlacedNode, place: Place, child: NewChild) {
  const { mindmap_id } = parent;
  const node = insertNode({ ...child, ...place, mindmap_id });
  const edge = insertEdge({ mindmap_id, source_node_id: parent.id, target_node_id: node.id });
  return { nodes: [node] as [typeof node], edges: [edge] };
}
