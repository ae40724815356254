import { expect, test } from 'vitest';
import { dumpDatabase, useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { listMindmaps, readMindmap } from './mindmaps.ts';
import { createMapOfTree, importMindmaps } from './newMaps.ts';

useTemporaryDatabase();

test('the maps of a backup are made whole, all of them or none', () => {
  const node = { parent: 0, title: '甲', level: 0 };
  const copy = {
    mindmap: { title: '图' },
    nodes: [{ ...node, parent: null }, node, { ...node, parent: 1, description: '# 页' }],
    edges: [{ source: 1, target: 2, edge_type: 'cross_link' as const }],
  };
  const [first, second] = importMindmaps([copy, { ...copy, mindmap: { title: '二' } }]);
  expect([first!.title, second!.title]).toEqual(['图', '二']);
  const { nodes, edges } = readMindmap(second!.id)!;
  const [a, b, c] = nodes.map(({ id }) => id);
  expect(nodes.map(({ parent_id }) => parent_id)).toEqual([null, a, b]);
  expect(nodes[2]!.description).toMatch(/^\{"__deck"/);
  expect(edges).toEqual([
    expect.objectContaining({ source_node_id: b, target_node_id: c, edge_type: 'cross_link' }),
  ]);

  const before = dumpDatabase();
  const broken = { ...node, title: {} as string };
  expect(() => importMindmaps([copy, { ...copy, nodes: [...copy.nodes, broken] }])).toThrow();
  expect(dumpDatabase()).toEqual(before);
});

test('a map of a tree has a root with its title, or is not made at all', () => {
  const sources = { source_doc: '/光.pdf', source_chunk: '原文' };
  const map = createMapOfTree({ title: '光', ...sources }, [{ title: '折射' }, { title: '反射' }]);
  const { nodes, edges } = readMindmap(map.id)!;
  const [root] = nodes;
  expect(map).toMatchObject({ title: '光', description: '', visibility: 'private' });
  expect(root).toMatchObject({ ...sources, title: '光', node_type: 'root', parent_id: null, level: 0 });
  expect(nodes.slice(1).map((each) => [each.title, each.parent_id, each.level])).toEqual([
    ['折射', root!.id, 1],
    ['反射', root!.id, 1],
  ]);
  expect(edges).toHaveLength(2);
  expect(() => createMapOfTree({ title: '光' }, [{ title: null as never }])).toThrow();
  expect(listMindmaps()).toHaveLength(1);
});
