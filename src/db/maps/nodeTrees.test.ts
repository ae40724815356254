import { expect, test } from 'vitest';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { dumpDatabase, reopenDatabase, useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { createMindmap, createNode, listMindmaps, updateNode } from './mindmaps.ts';
import { insertNodeTree, restoreNodes, writeTaskTexts } from './nodeTrees.ts';

useTemporaryDatabase();

const ITEMS = [
  {
    title: '甲',
    content: '一句话',
    description: '# 甲',
    children: [{ title: '甲一' }, { title: '甲二', children: [] }],
  },
  { title: '乙' },
];

function mapWithNode(level = 2) {
  const { id: mindmap_id } = createMindmap({ title: '图' });
  return createNode({ mindmap_id, title: '父', level });
}

const shape = ({ title, node_type, parent_id, level, sort_order }: MindmapNode) => [
  title,
  node_type,
  parent_id,
  level,
  sort_order,
];

test('a task’s tree is inserted once, however many pages ask and also after a restart', () => {
  const parent = mapWithNode();
  const input = { task_id: 7, mindmap_id: parent.mindmap_id, parent_id: parent.id, items: ITEMS };
  const first = insertNodeTree(input);
  const [a, a1, a2, b] = first.nodes.map(({ id }) => id);
  expect(first.nodes.map(shape)).toEqual([
    ['甲', 'branch', parent.id, 3, 0],
    ['甲一', 'leaf', a, 4, 0],
    ['甲二', 'leaf', a, 4, 1],
    ['乙', 'leaf', parent.id, 3, 1],
  ]);
  expect(first.nodes[0]).toMatchObject({
    content: '一句话',
    description: expect.stringMatching(/^\{"__deck"/),
  });
  expect(first.edges.map((edge) => [edge.source_node_id, edge.target_node_id, edge.edge_type])).toEqual(
    [
      [parent.id, a],
      [a, a1],
      [a, a2],
      [parent.id, b],
    ].map((ends) => [...ends, 'parent_child']),
  );
  expect(first.mindmap?.id).toBe(parent.mindmap_id);

  const before = dumpDatabase();
  expect(insertNodeTree(input)).toEqual(first);
  reopenDatabase();
  expect(insertNodeTree(input)).toEqual(first);
  expect(dumpDatabase()).toEqual(before);
  expect(insertNodeTree({ ...input, task_id: 8 }).nodes).toHaveLength(4);
});

test('a task’s texts are written once, and never over what was edited since', () => {
  const { id } = mapWithNode();
  expect(writeTaskTexts({ task_id: 7, id, content: 'AI 写的' }).content).toBe('AI 写的');
  updateNode({ id, content: '后来改的' });
  expect(writeTaskTexts({ task_id: 7, id, content: 'AI 写的' }).content).toBe('后来改的');
  expect(writeTaskTexts({ task_id: 8, id, content: '新的回答' }).content).toBe('新的回答');
});

test('a generated map comes with its root, once', () => {
  const input = {
    task_id: 1,
    new_map: { title: '光', source_doc: '/光.pdf', source_chunk: '原文' },
    items: [{ title: '折射' }],
  };
  const { mindmap, nodes, edges } = insertNodeTree(input);
  expect(mindmap).toMatchObject({ title: '光', description: '', visibility: 'private' });
  expect(nodes.map(shape)).toEqual([
    ['光', 'root', null, 0, 0],
    ['折射', 'leaf', nodes[0]!.id, 1, 0],
  ]);
  expect(nodes[0]).toMatchObject({ mindmap_id: mindmap!.id, source_doc: '/光.pdf', source_chunk: '原文' });
  expect(edges).toHaveLength(1);
  insertNodeTree(input);
  expect(listMindmaps()).toEqual([mindmap]);
});

test('a tree that cannot be inserted whole leaves nothing behind and may be tried again', () => {
  const parent = mapWithNode();
  const input = { task_id: 1, mindmap_id: parent.mindmap_id, parent_id: parent.id };
  const broken = [{ title: '好' }, { title: null as unknown as string }];
  const before = dumpDatabase();
  expect(() => insertNodeTree({ ...input, items: broken })).toThrow(/title/);
  expect(() => insertNodeTree({ ...input, parent_id: parent.id + 1, items: ITEMS })).toThrow(
    '这个节点已经不在了',
  );
  expect(dumpDatabase()).toEqual(before);
  expect(insertNodeTree({ ...input, items: ITEMS }).nodes).toHaveLength(4);
});

test('only records that once existed can be restored', () => {
  const node = mapWithNode();
  const before = dumpDatabase();
  for (const id of [node.id + 1, 0, Number.MAX_SAFE_INTEGER]) {
    expect(() => restoreNodes({ nodes: [{ ...node, id }], edges: [] })).toThrow('Never stored');
  }
  expect(dumpDatabase()).toEqual(before);
});
