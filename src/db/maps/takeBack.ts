/** Undo and redo: a step the other way round, as far as the map of today still has room for it. */
import type { MapChange, RowChange, StoredNode } from '../../shared/records/mapChange.ts';
import type { MindmapEdge } from '../../shared/records/mindmap.ts';
import { childrenInMapOrder, walkUp } from '../../shared/tree.ts';
import { markFiled } from '../filedWords.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { getMindmap, getNode, listEdges } from './mindmaps.ts';
import { lastPlaceUnder, linkToParents, placeNode, readPlace } from './places.ts';
import {
  type Changed,
  mapStep,
  removeBranches,
  restoreEdges,
  restoreNodes,
  type Written,
  writeNode,
} from './rows.ts';

/** The parent of every node that is on the map now. */
type Parents = ReadonlyMap<number, number | null>;

/** A card as it was before a step, as far as the step has written on it. */
type Earlier = Partial<StoredNode> & Pick<StoredNode, 'id'>;

/** Last among its siblings without an order. */
type FreePlace = Pick<StoredNode, 'id' | 'parent_id'> & Partial<Pick<StoredNode, 'sort_order'>>;

/**
 * What was deleted or written anew since is passed over, and so is what would have no place on the map any more.
 * Cards that the step had made go, unless somebody has written in them or put others below them since. Taking back what
 * this gives makes the step again.
 */
export function takeBack(change: MapChange): MapChange {
  const { mindmap_id, words } = change;
  if (!getMindmap(mindmap_id)) throw new Error('这张思维导图已经不在了');
  return storeTogether(() => {
    const step = mapStep(mindmap_id, () => restore(change));
    if (!words) return step;
    const opened = { ...words, isFiled: !words.isFiled };
    markFiled(opened);
    return { ...step, words: opened };
  });
}

function restore({ mindmap_id, nodes, edges }: MapChange): Changed {
  const cards = eachOnce(nodes);
  const restored = restoreNodes(restorable(readParents(mindmap_id), cards.flatMap(deletedRow)));
  const parents = readParents(mindmap_id);
  const present = cards.filter(({ id }) => parents.has(id));
  const untouched = new Set(present.flatMap(stillAsMade));
  const earlier = present.flatMap(withoutLaterTexts);
  const written = earlier.flatMap(writeTexts);
  const placed = freePlaces(parents, earlier, untouched).map(takePlace);
  const lines = restoreEdges(fitting(mindmap_id, edges.flatMap(deletedRow)));
  const links = linkToParents(
    mindmap_id,
    [...restored, ...placed].map((node) => node.id),
  );
  const removed = removeBranches(mindmap_id, withNothingBelow(readParents(mindmap_id), untouched));
  return {
    nodes: [...restored, ...written, ...placed, ...removed.nodes],
    edges: [...lines, ...links, ...removed.edges],
  };
}

/** A step can have written on a card more than once. */
function eachOnce(nodes: MapChange['nodes']): MapChange['nodes'] {
  const cards = new Map<number, RowChange<StoredNode>>();
  for (const { id, before, after } of nodes) {
    const { before: first = before, after: last }: Partial<RowChange<StoredNode>> = cards.get(id) ?? {};
    const whole = { before: first && { ...before, ...first }, after: after && { ...last, ...after } };
    cards.set(id, { id, ...whole } as RowChange<StoredNode>);
  }
  return [...cards.values()];
}

const deletedRow = <Row>({ before, after }: RowChange<Row>): Row[] =>
  before && !after ? [before as Row] : [];

/** Parents first. What would hang below nothing, or in a loop, nobody could ever see. */
function restorable(parents: Parents, deleted: StoredNode[]): StoredNode[] {
  const missing = deleted.filter((node) => !parents.has(node.id));
  const found = missing.filter(({ parent_id }) => parent_id === null || parents.has(parent_id));
  for (const node of found) found.push(...(childrenInMapOrder(missing, node.id) as StoredNode[]));
  return found;
}

/** Texts that the step has not left as they stand there now: somebody's later work. */
function laterTexts({ id, after }: RowChange<StoredNode>): (keyof StoredNode)[] {
  const written = (['title', 'content', 'description'] as const).filter((field) => after && field in after);
  const node = written.length > 0 ? getNode(id) : null;
  return written.filter((field) => node?.[field] !== after![field]);
}

function withoutLaterTexts(card: RowChange<StoredNode>): Earlier[] {
  const { id, before, after } = card;
  if (!before || !after) return [];
  return [{ ...before, ...Object.fromEntries(laterTexts(card).map((field) => [field, undefined])), id }];
}

/** What nobody has written in since the step has made it. */
const stillAsMade = (card: RowChange<StoredNode>): number[] =>
  card.before || laterTexts(card).length > 0 ? [] : [card.id];

/** A card that stays keeps all that are above it. */
function withNothingBelow(parents: Parents, untouched: ReadonlySet<number>): number[] {
  const staying = new Set([...parents.keys()].filter((id) => !untouched.has(id)));
  for (const id of staying) {
    const above = parents.get(id);
    if (above) staying.add(above);
  }
  return [...untouched].filter((id) => !staying.has(id));
}

function writeTexts(earlier: Earlier): Written<StoredNode>[] {
  const { id, title, content, description, collapsed, node_type, parent_id, sort_order } = earlier;
  const texts = { title, content, description, collapsed, node_type };
  const fields = parent_id === undefined ? { ...texts, sort_order } : texts;
  return Object.values(fields).some((field) => field !== undefined) ? [writeNode({ id, ...fields })!] : [];
}

/**
 * Where the cards go that the step had moved, the upper ones first. They are judged together, since two may have changed
 * places. One whose parent is gone, or hangs below it now, stays where it is, but not below a card that is about to go.
 */
function freePlaces(parents: Parents, earlier: readonly Earlier[], going: ReadonlySet<number>): FreePlace[] {
  const moved = earlier.filter((card): card is Earlier & FreePlace => card.parent_id !== undefined);
  const next = new Map(parents);
  for (const { id, parent_id } of moved)
    if (parent_id === null || parents.has(parent_id)) next.set(id, parent_id);
  const pathTo = (id: number | null) =>
    walkUp(id, (each) => ({ id: each, parent_id: next.get(each) ?? null }));
  const isLooping = ({ id }: FreePlace) =>
    next.get(id) !== parents.get(id) && pathTo(next.get(id)!).some((above) => above.id === id);
  for (let looping = moved.filter(isLooping); looping.length > 0; looping = moved.filter(isLooping)) {
    for (const { id } of looping) next.set(id, parents.get(id)!);
  }

  const places = moved.flatMap(({ id, parent_id, sort_order }): FreePlace[] => {
    if (next.get(id) === parent_id) return [{ id, parent_id, sort_order }];
    const staying = pathTo(next.get(id)!).find((above) => !going.has(above.id));
    return staying && staying.id !== next.get(id) ? [{ id, parent_id: staying.id }] : [];
  });
  const depths = new Map(places.map(({ id }) => [id, pathTo(id).length]));
  return places.sort((a, b) => depths.get(a.id)! - depths.get(b.id)!);
}

function takePlace({ id, parent_id, sort_order }: FreePlace): Written<StoredNode> {
  const last =
    parent_id === null ? { parent_id, level: 0, sort_order: 0 } : lastPlaceUnder(readPlace(parent_id));
  return placeNode(id, { ...last, sort_order: sort_order ?? last.sort_order });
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
