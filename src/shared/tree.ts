/**
 * Every walk over a map's nodes. One index serves a node collection for as long as it lives: collections are replaced,
 * never changed. Two devices can make a parent loop between them, so no walk trusts the parent links to end.
 */
import type { LightNode } from './records/mindmap.ts';

/** A map's nodes by their key, the id as text, in the order of insertion. */
export type NodeMap<N extends LightNode = LightNode> = ReadonlyMap<string, N>;
type NodeCollection<N extends LightNode = LightNode> = NodeMap<N> | readonly N[];
/** A node's id as a record holds it, or as a key. */
export type NodeId = number | string;

/** The tree by places in the collection, without records, so that it still fits when nodes have only moved. */
interface Shape {
  places: Map<number, number>;
  /** The places that hang on no other one. */
  tops: number[];
  children: number[][];
  /** The children by `sort_order` and id, sorted when first asked for. */
  sorted: (number[] | undefined)[];
  ids: number[];
  parents: (number | null)[];
  orders: number[];
}

interface Folding {
  collapsed: number[];
  /** 1 where no ancestor is collapsed. */
  visible: Uint8Array;
}

interface Tree<N extends LightNode = LightNode> extends Shape, Folding {
  nodes: readonly N[];
  visibleNodes?: readonly N[];
}

const NO_PLACES: number[] = [];
const trees = new WeakMap<NodeCollection, Tree>();
/** Most changes leave the tree as it is, and many of the others only fold it. */
let latest: (Shape & Folding) | undefined;

function treeOf<N extends LightNode>(collection: NodeCollection<N>): Tree<N> {
  let tree = trees.get(collection) as Tree<N> | undefined;
  if (!tree) {
    const nodes: readonly N[] = Array.isArray(collection)
      ? collection
      : Array.from((collection as NodeMap<N>).values());
    if (!latest || !fits(latest, nodes)) {
      const shape = buildShape(nodes);
      latest = { ...shape, ...foldingOf(shape, nodes) };
    } else if (nodes.some((node, place) => node.collapsed !== latest!.collapsed[place])) {
      latest = { ...latest, ...foldingOf(latest, nodes) };
    }
    tree = { ...latest, nodes };
    trees.set(collection, tree);
  }
  return tree;
}

function fits({ ids, parents, orders }: Shape, nodes: readonly LightNode[]): boolean {
  return (
    ids.length === nodes.length &&
    nodes.every(
      (node, i) => node.id === ids[i] && node.parent_id === parents[i] && node.sort_order === orders[i],
    )
  );
}

function buildShape(nodes: readonly LightNode[]): Shape {
  const shape: Shape = {
    places: new Map(),
    tops: [],
    children: new Array(nodes.length).fill(NO_PLACES),
    sorted: [],
    ids: nodes.map((node) => node.id),
    parents: nodes.map((node) => node.parent_id),
    orders: nodes.map((node) => node.sort_order),
  };
  const { places, tops, children, ids, parents } = shape;
  for (let place = 0; place < ids.length; place++) places.set(ids[place]!, place);
  for (let place = 0; place < ids.length; place++) {
    const parent = places.get(parents[place] ?? Number.NaN);
    if (parent === undefined) tops.push(place);
    else if (children[parent] === NO_PLACES) children[parent] = [place];
    else children[parent]!.push(place);
  }
  return shape;
}

/** From the top down, so that nodes in a loop are never shown. */
function foldingOf({ tops, children }: Shape, nodes: readonly LightNode[]): Folding {
  const collapsed = nodes.map((node) => node.collapsed);
  const visible = new Uint8Array(nodes.length);
  const shown = [...tops];
  for (let place = shown.pop(); place !== undefined; place = shown.pop()) {
    visible[place] = 1;
    if (collapsed[place] !== 1) for (const child of children[place]!) shown.push(child);
  }
  return { collapsed, visible };
}

const placeOf = (tree: Tree, id: NodeId) => tree.places.get(Number(id));

function sortedChildren(tree: Tree, place: number): number[] {
  tree.sorted[place] ??= tree.children[place]!.toSorted(
    (a, b) => tree.orders[a]! - tree.orders[b]! || tree.ids[a]! - tree.ids[b]!,
  );
  return tree.sorted[place];
}

/** Everything below a place, each node directly followed by its own descendants. */
function below(tree: Tree, start: number, childrenAt: (tree: Tree, place: number) => number[]): number[] {
  const found: number[] = [];
  const pending = childrenAt(tree, start).toReversed();
  for (let place = pending.pop(); place !== undefined; place = pending.pop()) {
    // Every node has one parent, so a loop can only close at the start.
    if (place === start) continue;
    found.push(place);
    const children = childrenAt(tree, place);
    for (let i = children.length - 1; i >= 0; i--) pending.push(children[i]!);
  }
  return found;
}

const mapOrder = (tree: Tree, place: number) => tree.children[place]!;

export function nodeById<N extends LightNode>(nodes: NodeCollection<N>, id: NodeId): N | undefined {
  const tree = treeOf(nodes);
  return tree.nodes[placeOf(tree, id) ?? -1];
}

export function hasChildren(nodes: NodeCollection, id: NodeId): boolean {
  const tree = treeOf(nodes);
  return (tree.children[placeOf(tree, id) ?? -1] ?? NO_PLACES).length > 0;
}

/** The children by `sort_order`, then by id. */
export function childrenInOrder<N extends LightNode>(nodes: NodeCollection<N>, id: NodeId): N[] {
  return childrenOf(nodes, id, sortedChildren);
}

/** The children as they stand in the collection. */
export function childrenInMapOrder<N extends LightNode>(nodes: NodeCollection<N>, id: NodeId): N[] {
  return childrenOf(nodes, id, mapOrder);
}

function childrenOf<N extends LightNode>(
  nodes: NodeCollection<N>,
  id: NodeId,
  childrenAt: typeof mapOrder,
): N[] {
  const tree = treeOf(nodes);
  const place = placeOf(tree, id);
  return place === undefined ? [] : childrenAt(tree, place).map((each) => tree.nodes[each]!);
}

/** Every descendant, depth first, children as they stand in the collection. */
export function descendants<N extends LightNode>(nodes: NodeCollection<N>, id: NodeId): N[] {
  const tree = treeOf(nodes);
  const place = placeOf(tree, id);
  return place === undefined ? [] : below(tree, place, mapOrder).map((each) => tree.nodes[each]!);
}

/** The keys of `descendants`. */
export function descendantIds(nodes: NodeCollection, id: NodeId): string[] {
  return descendants(nodes, id).map((node) => String(node.id));
}

/** The nodes from the given one up to its top ancestor, read one by one: from a collection or from the database. */
export function walkUp<N extends { parent_id: number | null }>(
  id: number | null,
  read: (id: number) => N | null | undefined,
  limit = Number.POSITIVE_INFINITY,
): N[] {
  const chain: N[] = [];
  const seen = new Set<number>();
  let next = id;
  while (next !== null && !seen.has(next) && chain.length < limit) {
    seen.add(next);
    const node = read(next);
    if (!node) break;
    chain.push(node);
    next = node.parent_id;
  }
  return chain;
}

/** The ancestors, the parent first. */
export function ancestors<N extends LightNode>(nodes: NodeCollection<N>, id: NodeId): N[] {
  return walkUp(Number(id), (each) => nodeById(nodes, each)).slice(1);
}

export function isDescendantOf(nodes: NodeCollection, id: NodeId, ancestorId: NodeId): boolean {
  return ancestors(nodes, id).some((node) => node.id === Number(ancestorId));
}

/** The keys from the top ancestor down to the node itself; a parent that is missing from the map still leads them. */
export function pathFromRoot(nodes: NodeCollection, id: NodeId): string[] {
  const chain = walkUp(Number(id), (each) => nodeById(nodes, each));
  const path = chain.map((node) => String(node.id)).reverse();
  const missing = chain.length > 0 ? chain.at(-1)!.parent_id : id;
  return missing === null || nodeById(nodes, missing) ? path : [String(missing), ...path];
}

export function findRootNode<N extends LightNode>(nodes: NodeCollection<N>): N | undefined {
  return treeOf(nodes).nodes.find((node) => node.node_type === 'root' || node.parent_id === null);
}

/** The nodes below no collapsed one, as they stand in the collection. */
export function visibleNodes<N extends LightNode>(nodes: NodeCollection<N>): readonly N[] {
  const tree = treeOf(nodes);
  tree.visibleNodes ??= tree.nodes.filter((_, place) => tree.visible[place] === 1);
  return tree.visibleNodes;
}

export function isNodeVisible(nodes: NodeCollection, id: NodeId): boolean {
  const tree = treeOf(nodes);
  return tree.visible[placeOf(tree, id) ?? -1] === 1;
}

/** The given ids in the order in which the tree is read; those that hang under no root come last, as given. */
export function orderByTreeOrder<T extends NodeId>(nodes: NodeCollection, ids: readonly T[]): T[] {
  const tree = treeOf(nodes);
  const wanted = new Map(ids.map((id) => [Number(id), id]));
  const ordered: T[] = [];
  const take = (place: number) => {
    const id = wanted.get(tree.ids[place]!);
    if (id !== undefined && wanted.delete(tree.ids[place]!)) ordered.push(id);
  };
  const roots = tree.ids.flatMap((_, place) => (tree.parents[place] === null ? place : []));
  for (const root of roots.sort((a, b) => tree.ids[a]! - tree.ids[b]!)) {
    take(root);
    below(tree, root, sortedChildren).forEach(take);
  }
  return [...ordered, ...wanted.values()];
}

/** The keys of all descendants except the kept children; what lies below a kept child stays hidden. */
export function recallHiddenDescendants(
  nodes: NodeCollection,
  id: NodeId,
  keptChildIds: Iterable<NodeId>,
): Set<string> {
  const hidden = new Set(descendantIds(nodes, id));
  const children = new Set(childrenInMapOrder(nodes, id).map((child) => String(child.id)));
  for (const kept of keptChildIds) if (children.has(String(kept))) hidden.delete(String(kept));
  return hidden;
}
