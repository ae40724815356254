import { expect, it } from 'vitest';
import { fuseReciprocalRanks, packByTokenBudget } from './ranking.ts';

it('puts what both lists found before what one found, and a vector hit before a keyword hit of its rank', () => {
  const fused = fuseReciprocalRanks([
    { id: 1, vectorRank: 2, keywordRank: null },
    { id: 2, vectorRank: 1, keywordRank: 1 },
    { id: 3, vectorRank: null, keywordRank: 2 },
  ]);
  expect(fused.map(({ id }) => id)).toEqual([2, 1, 3]);
  expect(fused[0]!.score).toBeCloseTo(2 / 61, 12);
});

it.each([
  [1000, [1200, 300, 500], [1200]],
  [1000, [600, 500, 300], [600, 300]],
  [100, [60, 50, 30], [60, 30]],
  [100, [60, 40, 1], [60, 40]],
  [100, [], []],
])('fills a budget of %i tokens from %j', (budget, tokens, kept) => {
  const chunks = tokens.map((tokenCount) => ({ tokenCount }));
  expect(packByTokenBudget(chunks, budget).map(({ tokenCount }) => tokenCount)).toEqual(kept);
});
