import { expect, test } from 'vitest';
import { resolveNodeRef } from './nodeRefs.ts';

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
  [{ node_id: '#12' }, null],
  [{ node_id: 99, node_title: 'atp' }, 13],
  [{ node_id: '', node_title: '暗反应 ' }, 12],
  [{ node_title: '能量' }, null],
  [{ node_title: ' ' }, null],
])('%o means card %s', (reference, id) => {
  expect(resolveNodeRef(reference, nodes)).toBe(id);
});
