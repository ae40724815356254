/**
 * The tree of a map while a recap puts it in order: its cards, and the groups that the model makes between them. Nothing
 * here touches the database. It never loops: who would bring an entry below itself is refused.
 */
import { shorten } from '../../shared/cutText.ts';
import type { OutlineNode } from '../../shared/records/mindmap.ts';
import { RECAP_DEEP_LEVEL, RECAP_FAN_OUT_LIMIT, type RecapShape } from '../../shared/records/recap.ts';
import { walkUp } from '../../shared/tree.ts';

const BLURB_CHARS = 60;

/** A card as the recap reads it, in the order of the map. */
export interface RecapNode extends OutlineNode {
  /** What the card says. */
  text?: string;
}

export interface RecapEntry {
  /** A group has a negative number in the place of an id. */
  id: number;
  parent_id: number | null;
  title: string;
  /** Of a card: the beginning of what it says. */
  blurb: string;
  /** Of a group: its round and the name that its plan has given it, as "g0:a". */
  key?: string;
  /** Its place among the cards or the groups, unless a plan orders its siblings. */
  rank: number;
}

export interface RecapTree {
  entries: Map<number, RecapEntry>;
  /** The children as the plans want them, by parent. */
  orders: Map<number, number[]>;
  /** One for each change that had no place. */
  warnings: string[];
}

/** An entry where it stands now. */
export interface RecapPlace {
  entry: RecapEntry;
  /** 0 at the top. */
  level: number;
  /** Among its siblings. */
  order: number;
  children: number;
}

export function buildRecapTree(nodes: readonly RecapNode[]): RecapTree {
  const entries = new Map(nodes.map((node, rank) => [node.id, cardEntry(node, rank)]));
  const tree: RecapTree = { entries, orders: new Map(), warnings: [] };
  for (const entry of entries.values()) {
    // Where parents loop, the first of them becomes a top.
    const isLost = !entries.has(entry.parent_id ?? 0) || isBelow(tree, entry.parent_id, entry.id);
    if (isLost) entry.parent_id = null;
  }
  return tree;
}

function cardEntry({ id, parent_id, title, text = '' }: RecapNode, rank: number): RecapEntry {
  return { id, parent_id, title, blurb: plainSnippet(text), rank };
}

function plainSnippet(text: string): string {
  return shorten(text.replace(/[\s#*`>_[\]]+/g, ' ').trim(), BLURB_CHARS);
}

/** Whether an entry is the other one or hangs somewhere below it. */
export function isBelow({ entries }: RecapTree, id: number | null, ancestorId: number): boolean {
  return walkUp(id, (each) => entries.get(each)).some((entry) => entry.id === ancestorId);
}

export const nameOf = ({ id, title }: RecapEntry) => `#${id}「${title}」`;

/** Tells whether the entry hangs somewhere else now. */
export function moveRecapEntry(tree: RecapTree, entry: RecapEntry, parent: RecapEntry): boolean {
  if (parent === entry) tree.warnings.push(`${nameOf(entry)} 被挂到了自己身上，已作废`);
  else if (isBelow(tree, parent.id, entry.id)) {
    tree.warnings.push(`${nameOf(entry)} 挂过去会套成环，保持原位`);
  } else if (entry.parent_id !== parent.id) {
    entry.parent_id = parent.id;
    return true;
  }
  return false;
}

/**
 * Takes in what people have done to the map since it was read. It comes last, so that a branch which somebody has moved by
 * hand stays where it was put. Fails when a card was deleted: the plans may rest on it.
 */
export function followEdits(
  tree: RecapTree,
  before: readonly OutlineNode[],
  now: readonly RecapNode[],
): void {
  const left = new Set(now.map(({ id }) => id));
  const gone = before.find(({ id }) => !left.has(id));
  if (gone) {
    throw new Error(`复盘期间这张图被改过：原节点 #${gone.id}「${gone.title}」已经不在了，本次重排已回滚`);
  }
  const parents = new Map(before.map((node) => [node.id, node.parent_id]));
  const added = now.filter(({ id }) => !parents.has(id));
  const moved = now.filter(({ id, parent_id }) => parents.has(id) && parents.get(id) !== parent_id);
  for (const node of added) tree.entries.set(node.id, { ...cardEntry(node, 0), parent_id: null });
  for (const [rank, { id }] of now.entries()) tree.entries.get(id)!.rank = rank;
  for (const { id, parent_id } of [...added, ...moved]) {
    const parent = tree.entries.get(parent_id ?? 0);
    if (parent) moveRecapEntry(tree, tree.entries.get(id)!, parent);
  }
}

/** From the top down, each entry followed by all that hangs below it. */
export function recapPlaces(tree: RecapTree): RecapPlace[] {
  const children = childrenByParent(tree);
  const places: RecapPlace[] = [];
  const add = (parentId: number | null, level: number) => {
    for (const [order, entry] of ordered(tree, parentId, children.get(parentId) ?? []).entries()) {
      places.push({ entry, level, order, children: children.get(entry.id)?.length ?? 0 });
      add(entry.id, level + 1);
    }
  };
  add(null, 0);
  return places;
}

/** Groups first, in the order in which they were made, then the cards as the map has them. */
function childrenByParent({ entries }: RecapTree): Map<number | null, RecapEntry[]> {
  const isCard = ({ id }: RecapEntry) => Number(id > 0);
  const children = new Map<number | null, RecapEntry[]>();
  for (const entry of [...entries.values()].sort((a, b) => isCard(a) - isCard(b) || a.rank - b.rank)) {
    const siblings = children.get(entry.parent_id);
    if (siblings) siblings.push(entry);
    else children.set(entry.parent_id, [entry]);
  }
  return children;
}

/** Children that the plan's order leaves out come after those that it names. */
function ordered({ orders }: RecapTree, parentId: number | null, children: RecapEntry[]): RecapEntry[] {
  const order = orders.get(parentId ?? 0);
  if (!order) return children;
  const place = ({ id }: RecapEntry) => (order.includes(id) ? order.indexOf(id) : order.length);
  return children.toSorted((a, b) => place(a) - place(b));
}

/** The parents whose children stand in another order than without a plan. */
export function countReordered(tree: RecapTree): number {
  const children = childrenByParent(tree);
  return [...tree.orders.keys()].filter((parentId) => {
    const siblings = children.get(parentId) ?? [];
    return ordered(tree, parentId, siblings).some((entry, index) => entry !== siblings[index]);
  }).length;
}

export function recapShape(places: readonly RecapPlace[]): RecapShape {
  return {
    roots: places.filter(({ level }) => level === 0).length,
    max_level: places.reduce((deepest, { level }) => Math.max(deepest, level), 0),
    deep_nodes: places.filter(({ level }) => level >= RECAP_DEEP_LEVEL).length,
    wide_nodes: places.filter(({ children }) => children > RECAP_FAN_OUT_LIMIT).length,
  };
}
