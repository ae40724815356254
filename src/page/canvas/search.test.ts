import { createRoot, createSignal } from 'solid-js';
import { expect, it } from 'vitest';
import { serializeDeck } from '../../shared/deck.ts';
import { testNode } from './node.fixture.ts';
import { createSearch } from './SearchBar.tsx';
import { keyed } from './stores.ts';

it('finds by titles at once, by slides when they have come, and stays with the card it has gone to', () => {
  const deck = serializeDeck([{ title: '光', body: '', narration: '', steps: [] }]);
  const light = [
    { ...testNode({ id: 1, title: '水' }), description: null },
    testNode({ id: 2, title: '光速' }),
    testNode({ id: 3, title: '光子' }),
  ];
  const [nodes, setNodes] = createSignal(keyed(light));
  createRoot((dispose) => {
    const search = createSearch(nodes);
    search.type('光');
    expect([search.matches(), search.complete()]).toEqual([['2', '3'], false]);
    expect([search.step(-1), search.index()]).toEqual(['3', 1]);
    search.type('光');
    expect([search.step(1), search.step(1)]).toEqual(['2', '3']);
    setNodes(keyed([{ ...light[0]!, description: deck }, ...light.slice(1)]));
    expect([search.matches(), search.complete()]).toEqual([['1', '2', '3'], true]);
    expect(search.index()).toBe(2);
    expect(search.step(1)).toBe('1');
    dispose();
  });
});
