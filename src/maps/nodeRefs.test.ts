import { expect, test } from 'vitest';
import { findNodes, resolveNodeRef } from './nodeRefs.ts';

const nodes = [
  { id: 3, title: '光反应' },
  { id: 12, title: '暗反应' },
  { id: 13, title: ' ATP ' },
  { id: 14, title: '能量' },
  { id: 15, title: '能量' },
];

test.each([
  [{ node_id: 12, node_title: '光反应' }, 12],
  [{ node_id: '12' }, 12],
  [{ node_id: '#12' }, 12],
  [{ node_id: 99, node_title: 'atp' }, 13],
  [{ node_id: '', node_title: '暗反应 ' }, 12],
  [{ node_title: '能量' }, null],
  [{ node_title: ' ' }, null],
])('%o means card %s', (reference, id) => {
  expect(resolveNodeRef(reference, nodes)).toBe(id);
});

test('a list names cards by title, the first of equal ones, or by id as the outline shows it', () => {
  const cards = [...nodes, { id: 42, title: '12' }];
  const found = [' atp', '能量', 13, '3', '#14', '12', 12, 99, '呼吸', ''];
  expect(findNodes(found, cards)).toEqual([13, 14, 13, 3, 14, 42, 12]);
});
