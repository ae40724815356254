import { afterEach, expect, test, vi } from 'vitest';
import type { MindmapCopy } from '../../shared/records/mindmap.ts';
import { dumpDatabase, reopenDatabase, useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { deleteUnfinishedImports, finishImport, importMindmaps, importPart } from './imports.ts';
import { createMindmap, createNode, listMindmaps, readMindmap } from './mindmaps.ts';

useTemporaryDatabase();
afterEach(() => vi.useRealTimers());

const card = { parent: 0, title: '甲', level: 0 };
const copy: MindmapCopy = {
  mindmap: { title: '图' },
  nodes: [{ ...card, parent: null }, card, { ...card, parent: 1, description: '# 页' }],
  edges: [{ source: 1, target: 2, edge_type: 'cross_link' }],
};

/** The ids that were given once stay given. */
function storedRows() {
  const { sqlite_sequence: _, ...tables } = dumpDatabase();
  return tables;
}

test('the maps of a backup are made whole, all of them or none', async () => {
  const [first, second] = await importMindmaps([copy, { ...copy, mindmap: { title: '二' } }]);
  expect([first!.title, second!.title]).toEqual(['图', '二']);
  const { nodes, edges } = readMindmap(second!.id)!;
  const [a, b, c] = nodes.map(({ id }) => id);
  expect(nodes.map(({ parent_id }) => parent_id)).toEqual([null, a, b]);
  expect(nodes[2]!.description).toMatch(/^\{"__deck"/);
  expect(edges).toEqual([
    expect.objectContaining({ source_node_id: b, target_node_id: c, edge_type: 'cross_link' }),
  ]);

  const before = storedRows();
  const broken = { ...card, title: {} as string };
  await expect(importMindmaps([copy, { ...copy, nodes: [...copy.nodes, broken] }])).rejects.toThrow();
  expect(storedRows()).toEqual(before);
});

test('a large map comes in parts, between which others write', async () => {
  const nodes = Array.from({ length: 900 }, (_, place) => ({
    ...card,
    title: `${place}`,
    parent: place === 0 ? null : place - 1,
  }));
  const edges = nodes.slice(1).map((_, place) => ({ source: place, target: place + 1 }));
  const importing = importMindmaps([{ ...copy, nodes, edges }]);
  const other = createMindmap({ title: '别的' });
  createNode({ mindmap_id: other.id, title: '别的' });
  expect(listMindmaps().map(({ id }) => id)).toEqual([other.id]);

  const [map] = await importing;
  const read = readMindmap(map!.id)!;
  const titles = new Map(read.nodes.map(({ id, title }) => [id, title]));
  expect(read.nodes.map(({ parent_id }) => titles.get(parent_id!))).toEqual([
    undefined,
    ...nodes.slice(0, -1).map(({ title }) => title),
  ]);
  expect(read.edges).toHaveLength(899);
  expect(readMindmap(other.id)!.nodes).toHaveLength(1);
});

test('nothing is left of an import that nobody goes on with', () => {
  createNode({ mindmap_id: createMindmap({ title: '图' }).id, title: '图' });
  const before = storedRows();
  vi.useFakeTimers();
  const left = importPart(null, copy);
  vi.advanceTimersByTime(600_000);
  expect(storedRows()).toEqual(before);
  expect(() => finishImport(left)).toThrow('导入中断了');

  importPart(null, copy);
  reopenDatabase();
  deleteUnfinishedImports();
  expect(storedRows()).toEqual(before);
});
