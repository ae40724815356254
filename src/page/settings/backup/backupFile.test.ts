import { expect, it } from 'vitest';
import type { MindmapCopy } from '../../../shared/records/mindmap.ts';
import { readBackup } from './backupFile.ts';

/** Cut at every few characters, as a large file is somewhere. */
async function read(text: string) {
  const records = [];
  for await (const record of readBackup(text.match(/.{1,3}/gsu)!)) records.push(record);
  return records;
}

/** Each node as [its title, its parent's title]. */
async function parents(nodes: object[]) {
  const [copy] = (await read(JSON.stringify({ mindmaps: [{ nodes }] }))) as MindmapCopy[];
  return copy!.nodes.map(({ title, parent }) => [title, parent === null ? null : copy!.nodes[parent]!.title]);
}

it.each([
  {
    what: 'cards of a lesson have level 0 at any depth',
    nodes: [
      { id: 3, parent_id: 2, title: 'X', level: 0 },
      { id: 4, parent_id: 3, title: 'Y', level: 0 },
      { id: 1, parent_id: null, title: '根', level: 0 },
      { id: 5, parent_id: 1, title: 'B', level: 2 },
      { id: 2, parent_id: 1, title: 'A', level: 1 },
    ],
    expected: [
      ['根', null],
      ['A', '根'],
      ['X', 'A'],
      ['Y', 'X'],
      ['B', '根'],
    ],
  },
  {
    what: 'a parent is missing, or is its own grandchild',
    nodes: [
      { id: 1, parent_id: 9, title: '孤' },
      { id: 2, parent_id: 3, title: 'A' },
      { id: 3, parent_id: 2, title: 'B' },
      { id: 4, parent_id: 4, title: '己' },
      { title: '无' },
    ],
    expected: [
      ['孤', null],
      ['B', null],
      ['A', 'B'],
      ['己', null],
      ['无', null],
    ],
  },
])('keeps every card below its parent: $what', async ({ nodes, expected }) => {
  expect(await parents(nodes)).toEqual(expected);
});

it('fills in what a file leaves out, and takes over nothing else', async () => {
  const nodes = [{ id: 1, collapsed: true, recall_score: 9, style: '{}' }, { id: 2 }];
  const edges = [
    { source_node_id: 2, target_node_id: 1, id: 7 },
    { source_node_id: 2, target_node_id: 3 },
  ];
  const empty = { node_type: 'branch', title: '', content: '', description: '' };
  const place = { parent: null, pos_x: 0, pos_y: 0, level: 0, sort_order: 0 };
  const text = JSON.stringify({ mindmaps: [{ id: 5, title: '', archived: 1, nodes, edges }] });
  expect(await read(text)).toEqual([
    {
      mindmap: {
        title: 'Imported Mindmap',
        description: '',
        visibility: 'private',
        layout_mode: 'hierarchical',
      },
      nodes: [
        { ...empty, ...place, collapsed: true },
        { ...empty, ...place, collapsed: false },
      ],
      edges: [{ source: 1, target: 0, edge_type: 'parent_child' }],
    },
  ]);
});

it('reads map after map and then the pictures, whatever their texts hold', async () => {
  const titles = ['"}], {[', '\\', '\\"', '光\n{'];
  const picture = { name: 'a.png', type: 'image/png', data: 'QUJD' };
  const file = {
    version: 1,
    more: { list: [{}] },
    mindmaps: titles.map((title) => ({ title })),
    pictures: [picture],
  };
  for (const indentation of [0, 2]) {
    const records = await read(JSON.stringify(file, null, indentation));
    expect(records.map((record) => ('mindmap' in record ? record.mindmap.title : record))).toEqual([
      ...titles,
      picture,
    ]);
  }
});

it.each(['{}', 'null', '{"mindmaps":{}}', '{"mindmaps":[null]}', '{"mindmaps":[{"nodes":[null]}]}'])(
  'tells that %s is no backup',
  async (text) => {
    await expect(read(text)).rejects.toThrow('无效的备份文件');
  },
);

it.each(['图', '{"mindmaps":[{"title":"a"}', '{"mindmaps":[{"title":"a'])(
  'refuses a file that is cut off: %s',
  async (text) => {
    await expect(read(text)).rejects.toThrow('JSON');
  },
);
