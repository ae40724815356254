/** Reads what one round of a recap wants to change, and makes the changes that have a place. */
import type { ReplyTo } from '../../ai/prompts/learning/learningSpec.ts';
import type { recapRound } from '../../ai/prompts/learning/recapRound.ts';
import { trimmedText } from '../../shared/looseValues.ts';
import type { RecapPlan, RecapReference } from '../../shared/records/recap.ts';
import { isBelow, moveRecapEntry, nameOf, type RecapEntry, type RecapTree } from './tree.ts';

/** What can't be read, or names the same thing a second time, is left out. */
export function parseRecapPlan(
  reply: ReplyTo<typeof recapRound>,
  round: number,
  { entries }: RecapTree,
): RecapPlan {
  const new_groups = reply.new_groups.flatMap(({ key, title, under, reason }) => {
    const group = { key: trimmedText(key), title: trimmedText(title), under: readReference(under) };
    return group.key && group.title && isRead(group) ? { ...group, reason: trimmedText(reason) } : [];
  });
  const moves = reply.moves.flatMap(({ node_id, to_parent, reason }) => {
    const [id, parent] = [readNumber(node_id), readReference(to_parent)];
    if (id === null || parent === null || !entries.has(id)) return [];
    return { node_id: id, to_parent: parent, reason: trimmedText(reason) };
  });
  const orders = reply.orders.flatMap(({ under, sequence, reason }) => {
    const order = { under: readReference(under), sequence: distinct(sequence.flatMap(readReferences)) };
    return order.sequence.length > 1 && isRead(order) ? { ...order, reason: trimmedText(reason) } : [];
  });
  const duplicates = reply.duplicates.flatMap(({ keep_id, dup_ids, reason }) => {
    const keep = readNumber(keep_id);
    const others = distinct(dup_ids.flatMap((id) => readNumber(id) ?? [])).filter((id) => id !== keep);
    if (keep === null || others.length === 0) return [];
    return { keep_id: keep, dup_ids: others, reason: trimmedText(reason) };
  });
  const gaps = reply.gaps.flatMap(({ title, why, under }) => {
    const gap = { title: trimmedText(title), why: trimmedText(why), under: readReference(under) };
    return gap.title && isRead(gap) ? gap : [];
  });
  return {
    round,
    new_groups: distinct(new_groups, ({ key }) => key),
    moves: distinct(moves, ({ node_id }) => node_id),
    orders: distinct(orders, ({ under }) => under),
    duplicates,
    gaps,
  };
}

const isRead = <T extends { under: RecapReference | null }>(item: T): item is T & { under: RecapReference } =>
  item.under !== null;

/** A number, also as a text and behind a "#". */
function readNumber(value: unknown): number | null {
  const number = typeof value === 'string' ? Number(value.trim().replace(/^#/, '') || Number.NaN) : value;
  return Number.isFinite(number) ? Math.trunc(number as number) : null;
}

/** What reads as a number always means a card. */
const readReference = (value: unknown): RecapReference | null =>
  readNumber(value) ?? (trimmedText(value) || null);
const readReferences = (value: unknown) => readReference(value) ?? [];

function distinct<T>(items: readonly T[], keyOf: (item: T) => unknown = (item) => item): T[] {
  const seen = new Set<unknown>();
  return items.filter((item) => !seen.has(keyOf(item)) && seen.add(keyOf(item)));
}

export function countChanges({ new_groups, moves, orders }: RecapPlan): number {
  return new_groups.length + moves.length + orders.length;
}

/** A group of the same round goes by the name that the plan gives it, an older one by its full key. */
export function findRecapEntry(
  { entries }: RecapTree,
  reference: RecapReference,
  round: number,
): RecapEntry | undefined {
  if (typeof reference === 'number') return reference > 0 ? entries.get(reference) : undefined;
  const groups = [...entries.values()];
  return (
    groups.find(({ key }) => key === groupKey(round, reference)) ??
    groups.find(({ key }) => key === reference)
  );
}

const groupKey = (round: number, key: string) => `g${round}:${key}`;

/** Gives the number of cards that hang somewhere else now. What has no place leaves a warning. */
export function applyRecapPlan(tree: RecapTree, plan: RecapPlan): number {
  addGroups(tree, plan);
  const moved = plan.moves.filter(({ node_id, to_parent }) => {
    const entry = tree.entries.get(node_id)!;
    const parent = findRecapEntry(tree, to_parent, plan.round);
    if (parent) return moveRecapEntry(tree, entry, parent);
    tree.warnings.push(`${nameOf(entry)} 要挂的 ${to_parent} 不存在，保持原位`);
    return false;
  });
  for (const order of plan.orders) orderSiblings(tree, order, plan.round);
  return moved.length;
}

/** All groups are there before any gets its place: a plan may name one before it makes it. */
function addGroups(tree: RecapTree, { new_groups, round }: RecapPlan): void {
  const { entries, warnings } = tree;
  const made = new_groups.map(({ key, title, under }) => {
    const id = Math.min(0, ...entries.keys()) - 1;
    const group: RecapEntry = { id, parent_id: null, title, blurb: '', key: groupKey(round, key), rank: -id };
    entries.set(id, group);
    return { group, under };
  });
  // A group that goes takes along those that were to hang below it.
  let wasDropped = true;
  while (wasDropped) {
    wasDropped = false;
    for (const { group, under } of made) {
      if (!entries.has(group.id)) continue;
      const parent = findRecapEntry(tree, under, round);
      const fault = !parent
        ? `要挂在 ${under} 之下，图里没有`
        : parent === group
          ? '挂到了自己身上'
          : isBelow(tree, parent.id, group.id) && '挂过去会套成环';
      if (!fault) {
        group.parent_id = parent!.id;
        continue;
      }
      warnings.push(`新建分组「${group.title}」 ${fault}，这个分组没建`);
      entries.delete(group.id);
      for (const entry of entries.values())
        if (entry.parent_id === group.id) entry.parent_id = group.parent_id;
      wasDropped = true;
    }
  }
}

function orderSiblings(
  tree: RecapTree,
  { under, sequence }: RecapPlan['orders'][number],
  round: number,
): void {
  const { warnings, orders } = tree;
  const parent = findRecapEntry(tree, under, round);
  if (!parent) {
    warnings.push(`兄弟次序要排的父节点 ${under} 在图里找不到，这一条作废`);
    return;
  }
  const children = sequence.flatMap((reference) => {
    const entry = findRecapEntry(tree, reference, round);
    if (entry?.parent_id === parent.id) return entry.id;
    warnings.push(
      !entry
        ? `兄弟次序里列出的 ${reference} 在图里找不到，这一条不排`
        : entry === parent
          ? `兄弟次序把父节点 ${under} 自己排进了孩子里，这一条不排`
          : `兄弟次序里的「${entry.title || reference}」不挂在要排的那个父节点底下，这一条不排`,
    );
    return [];
  });
  if (new Set(children).size > 1) orders.set(parent.id, [...new Set(children)]);
  else warnings.push(`兄弟次序 ${under} 底下只剩 ${children.length} 个能排的孩子，谈不上先后，这一条作废`);
}
