import { describe, expect, it } from 'vitest';
import type { MindmapNode } from './records/mindmap.ts';
import {
  ancestors,
  childrenInMapOrder,
  childrenInOrder,
  descendantIds,
  findRootNode,
  isDescendantOf,
  isNodeVisible,
  orderByTreeOrder,
  pathFromRoot,
  recallHiddenDescendants,
  visibleNodes,
  walkUp,
} from './tree.ts';

const node = (id: number, parent_id: number | null, change: Partial<MindmapNode> = {}) =>
  ({
    id,
    parent_id,
    node_type: 'branch',
    sort_order: 0,
    collapsed: 0,
    pos_x: id,
    pos_y: 0,
    ...change,
  }) as MindmapNode;
const byKey = (nodes: MindmapNode[]) => new Map(nodes.map((each) => [String(each.id), each]));
const ids = (nodes: readonly MindmapNode[]) => nodes.map((each) => each.id);

/** 1 ─ 2 ─ (5, 4), 1 ─ 3 ─ 6; node 5 comes first by sort order, 4 by its place in the list. */
const list = [
  node(1, null),
  node(2, 1, { sort_order: 1 }),
  node(3, 1),
  node(4, 2, { sort_order: 3 }),
  node(5, 2),
  node(6, 3),
];
const map = byKey(list);

describe.each([
  ['a list', list],
  ['a map', map],
])('walks over %s', (_, nodes) => {
  it('downwards', () => {
    expect(ids(childrenInOrder(nodes, 2))).toEqual([5, 4]);
    expect(ids(childrenInMapOrder(nodes, '2'))).toEqual([4, 5]);
    expect(descendantIds(nodes, 1)).toEqual(['2', '4', '5', '3', '6']);
    expect(findRootNode(nodes)?.id).toBe(1);
  });

  it('upwards', () => {
    expect(pathFromRoot(nodes, 6)).toEqual(['1', '3', '6']);
    expect(ids(ancestors(nodes, '6'))).toEqual([3, 1]);
    expect([isDescendantOf(nodes, 6, 1), isDescendantOf(nodes, 6, 6)]).toEqual([true, false]);
  });

  it('in reading order, strangers last', () => {
    expect(orderByTreeOrder(nodes, [99, 4, 2, 6, 5, 5])).toEqual([6, 2, 5, 4, 99]);
  });
});

it('begins a path with a parent that is missing from the map', () => {
  expect(pathFromRoot([node(8, 7)], 8)).toEqual(['7', '8']);
  expect(pathFromRoot([], 8)).toEqual(['8']);
});

describe('parent loops', () => {
  const looped = [node(1, null), node(2, 3), node(3, 2), node(4, 3), node(5, 5)];

  it('end every walk and are not shown', () => {
    expect(descendantIds(looped, 2)).toEqual(['3', '4']);
    expect(pathFromRoot(looped, 4)).toEqual(['2', '3', '4']);
    expect(descendantIds(looped, 5)).toEqual([]);
    expect(orderByTreeOrder(looped, [4, 2, 1])).toEqual([1, 4, 2]);
    expect(ids(visibleNodes(looped))).toEqual([1]);
  });

  it('stop a walk through the database as its limit does', () => {
    const read = (id: number) => looped.find((each) => each.id === id);
    expect(ids(walkUp(4, read))).toEqual([4, 3, 2]);
    expect(ids(walkUp(4, read, 2))).toEqual([4, 3]);
  });
});

describe('visibility', () => {
  it('ends below a collapsed node, and follows each replaced collection', () => {
    const folded = byKey(list.map((each) => (each.id === 2 ? { ...each, collapsed: 1 } : each)));
    expect(ids(visibleNodes(folded))).toEqual([1, 2, 3, 6]);
    expect([isNodeVisible(folded, 5), isNodeVisible(map, 5), isNodeVisible(map, 99)]).toEqual([
      false,
      true,
      false,
    ]);
  });

  it('gives the moved records after a glide that left the tree as it was', () => {
    visibleNodes(map);
    const moved = byKey(list.map((each) => ({ ...each, pos_x: 500 })));
    expect(visibleNodes(moved).every((each) => each.pos_x === 500)).toBe(true);
    expect(childrenInOrder(moved, 2)[0]?.pos_x).toBe(500);
  });
});

it('hides what a recall must not show', () => {
  expect([...recallHiddenDescendants(map, 1, [])].sort()).toEqual(['2', '3', '4', '5', '6']);
  expect([...recallHiddenDescendants(map, 1, ['2', 5])].sort()).toEqual(['3', '4', '5', '6']);
});

it('walks a chain deeper than the stack', () => {
  const chain = Array.from({ length: 50_000 }, (_, i) => node(i + 1, i || null));
  expect(descendantIds(chain, 1)).toHaveLength(49_999);
  expect(visibleNodes(chain)).toHaveLength(50_000);
});
