import { expect, it } from 'vitest';
import { readBackup } from './backup.ts';

/** Each node as [its title, its parent's title]. */
function parents(nodes: object[]) {
  const [copy] = readBackup(JSON.stringify({ mindmaps: [{ nodes }] }))!;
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
])('keeps every card below its parent: $what', ({ nodes, expected }) => {
  expect(parents(nodes)).toEqual(expected);
});

it('fills in what a file leaves out, and takes over nothing else', () => {
  const nodes = [{ id: 1, collapsed: true, recall_score: 9, style: '{}' }, { id: 2 }];
  const edges = [
    { source_node_id: 2, target_node_id: 1, id: 7 },
    { source_node_id: 2, target_node_id: 3 },
  ];
  const empty = { node_type: 'branch', title: '', content: '', description: '' };
  const place = { parent: null, pos_x: 0, pos_y: 0, level: 0, sort_order: 0 };
  expect(readBackup(JSON.stringify({ mindmaps: [{ id: 5, title: '', archived: 1, nodes, edges }] }))).toEqual(
    [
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
    ],
  );
});

it.each(['{}', 'null', '{"mindmaps":{}}', '{"mindmaps":[{"nodes":[null]}]}'])(
  'tells that %s is no backup',
  (text) => {
    expect(readBackup(text)).toBeNull();
  },
);
