/*
 * Lays out small hand-made maps and compares where their cards land. Each case goes through
 * `places`, which turns the short card records into nodes, lets the layout measure them by the
 * same records and returns the corners by id. A card that the layout leaves out has no entry, so
 * one comparison covers both positions and omissions.
 */
import { expect, it } from 'vitest';
import type { LightNode } from '../../shared/records/mindmap.ts';
import { layoutMindmapTree } from './layout.ts';
import { testNode } from './node.fixture.ts';

interface Card {
  id: number;
  parent?: number;
  w?: number;
  h?: number;
  order?: number;
  collapsed?: boolean;
}

/** The placed corners by id, for cards that are 100 wide and 40 high unless they say otherwise. */
function places(cards: Card[], hidden: string[] = []): Record<string, [number, number]> {
  const nodes = cards.map(({ id, parent, order, collapsed }) => {
    const place = { parent_id: parent ?? null, sort_order: order ?? 0 };
    return [String(id), testNode({ id, ...place, collapsed: collapsed ? 1 : 0 })] as const;
  });
  const sizeOf = ({ id }: LightNode) => {
    const { w = 100, h = 40 } = cards.find((card) => card.id === id)!;
    return { width: w, height: h };
  };
  const { nodes: placed, xs, ys } = layoutMindmapTree(new Map(nodes), sizeOf, new Set(hidden));
  // Both arrays have room for every node, so only the indexes of the placed list mean anything.
  return Object.fromEntries(placed.map(({ id }, i) => [id, [xs[i]!, ys[i]!]]));
}

// Where card 2 is taller than its child, it fills 100 and card 4 starts at 100 + 40 = 140. The
// children then span 180, so the root lies at (180 - 40) / 2 = 70.
it.each<[string, Card[], Record<string, [number, number]>]>([
  ['nothing', [], {}],
  ['a lone root', [{ id: 1 }], { 1: [0, 0] }],
  [
    'a parent centred on a taller child',
    [{ id: 1 }, { id: 2, parent: 1, h: 60 }],
    { 1: [0, 10], 2: [180, 0] },
  ],
  [
    'a parent taller than its child, which keeps the room below it',
    [{ id: 1 }, { id: 2, parent: 1, h: 100 }, { id: 3, parent: 2 }, { id: 4, parent: 1 }],
    { 1: [0, 70], 2: [180, 0], 3: [360, 0], 4: [180, 140] },
  ],
  [
    'children right of their own parent, by order and then by id',
    [
      { id: 1, w: 300 },
      { id: 4, parent: 1, order: 1, w: 50 },
      { id: 3, parent: 1, order: 1 },
      { id: 2, parent: 4 },
      { id: 5, parent: 1, order: 0 },
    ],
    { 1: [0, 80], 5: [380, 0], 3: [380, 80], 4: [380, 160], 2: [510, 160] },
  ],
  [
    'no card under a collapsed one',
    [{ id: 1 }, { id: 2, parent: 1, collapsed: true }, { id: 3, parent: 2 }],
    { 1: [0, 0], 2: [180, 0] },
  ],
  [
    'no orphan and no loop of parents',
    [{ id: 1 }, { id: 2, parent: 9 }, { id: 3, parent: 4 }, { id: 4, parent: 3 }],
    { 1: [0, 0] },
  ],
])('places %s', (_, cards, expected) => {
  expect(places(cards)).toEqual(expected);
});

// Had card 2 kept its room, card 4 would lie at 80 and the root at 40.
it('leaves out hidden cards with all below them', () => {
  const cards = [{ id: 1 }, { id: 2, parent: 1 }, { id: 3, parent: 2 }, { id: 4, parent: 1 }];
  expect(places(cards, ['2'])).toEqual({ 1: [0, 0], 4: [180, 0] });
});
