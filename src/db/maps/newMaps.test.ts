import { expect, test } from 'vitest';
import { useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { listMindmaps, readMindmap } from './mindmaps.ts';
import { createMapOfTree } from './newMaps.ts';

useTemporaryDatabase();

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
