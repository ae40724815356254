import { beforeEach, describe, expect, test } from 'vitest';
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';
import { getDatabase } from '../index.ts';
import { dumpDatabase, reopenDatabase, useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { addChild, deleteBranches, editNode, insertBelow, moveBranch, reorder } from './edits.ts';
import { createEdge, createMindmap, createNode, deleteMindmap, readMindmap, updateNode } from './mindmaps.ts';
import { takeBack } from './takeBack.ts';

useTemporaryDatabase();

type Title = '图' | 'A' | 'a1' | 'a2' | 'B' | 'b1';

let mindmapId: number;
/** 图 with A (a1, a2) and B (b1); a line leads from b1 across to a1, which has been studied. */
let ids: Record<Title, number>;
beforeEach(() => {
  mindmapId = createMindmap({ title: '图' }).id;
  const root = createNode({ mindmap_id: mindmapId, title: '图', node_type: 'root' }).id;
  const add = (parentId: number, title: string) => addChild(parentId, { title }).nodes[0]!.id;
  const [A, B] = [add(root, 'A'), add(root, 'B')];
  ids = { 图: root, A, B, a1: add(A, 'a1'), a2: add(A, 'a2'), b1: add(B, 'b1') };
  createEdge({
    mindmap_id: mindmapId,
    source_node_id: ids.b1,
    target_node_id: ids.a1,
    edge_type: 'cross_link',
  });
  getDatabase()
    .prepare(
      'UPDATE nodes SET no_cards = 1, recall_score = 8, from_question = 1, created_at = 5 WHERE id = ?',
    )
    .run(ids.a1);
});

const node = (title: Title) => readMindmap(mindmapId)!.nodes.find((each) => each.id === ids[title]);
const children = (title: Title) =>
  readMindmap(mindmapId)!
    .nodes.filter((each) => each.parent_id === ids[title])
    .map((each) => each.title);

/** Every row of the map as it is stored, without the times of its changes. */
function rows() {
  const { nodes, edges } = dumpDatabase() as Record<string, { updated_at?: number }[]>;
  return { edges, nodes: nodes!.map(({ updated_at, ...row }) => row) };
}

/** Every card can be reached from the root, and one line leads to it from its parent. */
function expectSound(): void {
  const { nodes, edges } = readMindmap(mindmapId)!;
  const reached = nodes.filter((each) => each.parent_id === null);
  for (const { id } of reached) reached.push(...nodes.filter((each) => each.parent_id === id));
  expect(reached.length).toBe(nodes.length);
  const lines = edges.filter((edge) => edge.edge_type === 'parent_child');
  expect(lines.map((edge) => `${edge.source_node_id}>${edge.target_node_id}`).sort()).toEqual(
    nodes.flatMap((each) => (each.parent_id === null ? [] : `${each.parent_id}>${each.id}`)).sort(),
  );
}

const TREE = [
  { title: '甲', description: '# 页', children: [{ title: '甲一' }, { title: '甲二', children: [] }] },
  { title: '乙' },
];

/** What is done, and what is to be seen of it. */
const STEPS: Record<string, [step: () => MapChange, seen: () => void]> = {
  'a new child comes last': [
    () => addChild(ids.A, { title: '为什么？', content: '原文', from_question: true }),
    () => expect(children('A')).toEqual(['a1', 'a2', '为什么？']),
  ],
  'a tree comes after the children that are there': [
    () => insertBelow(ids.A, TREE),
    () => {
      expect(children('A')).toEqual(['a1', 'a2', '甲', '乙']);
      expect(
        readMindmap(mindmapId)!
          .nodes.filter((each) => /甲|乙/.test(each.title))
          .map((each) => [each.title, each.node_type, each.level, each.sort_order]),
      ).toEqual([
        ['甲一', 'leaf', 3, 0],
        ['甲二', 'leaf', 3, 1],
        ['甲', 'branch', 2, 2],
        ['乙', 'leaf', 2, 3],
      ]);
    },
  ],
  'a branch moves with all its levels': [
    () => moveBranch(ids.A, ids.b1),
    () => {
      expect([children('图'), children('b1')]).toEqual([['B'], ['A']]);
      expect([node('A')!.level, node('a1')!.level]).toEqual([3, 4]);
    },
  ],
  'siblings are numbered anew': [
    () => reorder(ids.a2, ids.a1, 'before'),
    () => expect(children('A')).toEqual(['a2', 'a1']),
  ],
  'branches go with every line that touches them': [
    () => deleteBranches(mindmapId, [ids.a1, ids.A, 99]),
    () => expect(readMindmap(mindmapId)!.nodes.map((each) => each.title)).toEqual(['图', 'b1', 'B']),
  ],
  'texts are written, and no others': [
    () => editNode({ id: ids.a1, title: '甲', description: '一段话', content: undefined }),
    () =>
      expect(node('a1')).toMatchObject({
        title: '甲',
        content: '',
        description: expect.stringMatching(/^\{"__deck"/),
      }),
  ],
};

test.each(Object.entries(STEPS))(
  '%s; that is undone and made again to the letter, also after a restart',
  (_, [step, seen]) => {
    const before = rows();
    const { version } = readMindmap(mindmapId)!.mindmap;
    const change = step();
    seen();
    expectSound();
    const after = rows();
    expect(change.version).toBe(version + 1);

    reopenDatabase();
    const undone = takeBack(JSON.parse(JSON.stringify(change)));
    expect(rows()).toEqual(before);
    const redone = takeBack(JSON.parse(JSON.stringify(undone)));
    expect(rows()).toEqual(after);
    takeBack(redone);
    expect(rows()).toEqual(before);
  },
);

test.each<[string, () => MapChange]>([
  ['below itself', () => moveBranch(ids.A, ids.a1)],
  ['below what is gone', () => moveBranch(ids.A, 99)],
  ['on another map', () => moveBranch(ids.A, createNode({ mindmap_id: 99, title: '外' }).id)],
  ['beside one that is no sibling', () => reorder(ids.A, ids.b1, 'after')],
  ['below what is gone', () => addChild(99, { title: '新' })],
  ['with a branch that cannot be written', () => insertBelow(ids.A, [...TREE, { title: null as never }])],
])('nothing is put %s, and nothing stays half-done', (_, step) => {
  const before = rows().edges;
  expect(step).toThrow();
  expect(rows().edges).toEqual(before);
  expectSound();
});

describe('what is taken back after another device has changed the map', () => {
  test('leaves no card where nobody sees it', () => {
    const deleted = deleteBranches(mindmapId, [ids.a1]);
    const moved = moveBranch(ids.a2, ids.B);
    const swapped = moveBranch(ids.B, ids.图);
    const above = deleteBranches(mindmapId, [ids.A]);
    const before = rows();
    expect([deleted, moved, swapped].map((change) => isUnchanged(takeBack(change)))).toEqual([
      true,
      true,
      true,
    ]);
    expect(rows()).toEqual(before);
    // Nothing is lost by the attempt: with its parent back, the card can come back too.
    takeBack(above);
    takeBack(deleted);
    expect(children('A')).toEqual(['a1']);
    expectSound();
  });

  test('makes no loop of parents', () => {
    const moved = moveBranch(ids.a1, ids.B);
    moveBranch(ids.A, ids.a1);
    expect(isUnchanged(takeBack(moved))).toBe(true);
    expectSound();
  });

  test('finds one line to each card, wherever it was hung meanwhile', () => {
    const moved = moveBranch(ids.a1, ids.B);
    moveBranch(ids.a1, ids.图);
    takeBack(moved);
    expect(children('A')).toEqual(['a1', 'a2']);
    expectSound();
  });

  test.each<[string, (cards: Record<string, number>) => void, left: string[]]>([
    ['written in', ({ 甲二 }) => editNode({ id: 甲二!, description: '# 讲稿' }), ['甲', '甲二']],
    ['given a child', ({ 甲一 }) => addChild(甲一!, { title: '新节点' }), ['甲', '甲一', '新节点']],
    ['given an old card', ({ 乙 }) => moveBranch(ids.b1, 乙!), ['乙']],
    ['put elsewhere', ({ 乙 }) => moveBranch(乙!, ids.b1), []],
  ])('leaves of its new cards only those that were %s, with all above them', (_, work, left) => {
    const added = insertBelow(ids.A, TREE);
    work(Object.fromEntries(added.nodes.map(({ id, after }) => [after!.title!, id])));
    const before = rows();
    const undone = takeBack(added);
    const titles = readMindmap(mindmapId)!.nodes.map(({ title }) => title);
    expect(titles.sort()).toEqual([...Object.keys(ids), ...left].sort());
    expectSound();
    takeBack(undone);
    expect(rows()).toEqual(before);
  });

  test('leaves a card alone that was restored there already', () => {
    const deleted = deleteBranches(mindmapId, [ids.A]);
    takeBack(deleted);
    editNode({ id: ids.A, title: '改过' });
    expect(isUnchanged(takeBack(deleted))).toBe(true);
    expect(node('A')!.title).toBe('改过');
    expectSound();
  });
});

test('a save that comes twice is done, and one that would replace other words is not', () => {
  const save = { id: ids.a1, title: '甲', over: { title: 'a1' } };
  for (const _ of ['first', 'again']) editNode(save);
  expect(() => editNode({ ...save, title: '乙' })).toThrow('这张卡刚在别处改过');
  expect(node('a1')!.title).toBe('甲');
});

test('only what once existed on a map can come back', () => {
  const deleted = deleteBranches(mindmapId, [ids.a1]);
  for (const id of [ids.b1 + 1, 0, Number.MAX_SAFE_INTEGER]) {
    const row = { id, before: { ...deleted.nodes[0]!.before, id }, after: null } as never;
    expect(() => takeBack({ ...deleted, nodes: [row] })).toThrow('Never stored');
  }
  deleteMindmap(mindmapId);
  expect(() => takeBack(deleted)).toThrow('这张思维导图已经不在了');
  expect(rows().nodes).toEqual([]);
});

test('two cards that are each other’s parent can be deleted', () => {
  updateNode({ id: ids.A, parent_id: ids.a1 });
  deleteBranches(mindmapId, [ids.a1]);
  expect(children('图')).toEqual(['B']);
});

test('a branch may hold more cards than a statement takes parameters', () => {
  getDatabase().exec(`
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 33000)
    INSERT INTO nodes (mindmap_id, parent_id, created_at, updated_at) SELECT ${mindmapId}, ${ids.a2}, 1, 1 FROM n;
    INSERT INTO edges (mindmap_id, source_node_id, target_node_id, created_at)
    SELECT mindmap_id, parent_id, id, 1 FROM nodes WHERE parent_id = ${ids.a2}`);
  const deleted = deleteBranches(mindmapId, [ids.A]);
  expect(deleted.nodes).toHaveLength(33_003);
  expect(takeBack(deleted).nodes).toHaveLength(33_003);
});
