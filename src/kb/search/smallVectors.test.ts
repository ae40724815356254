import { expect, it } from 'vitest';
import { dotProduct, normalizeVector } from '../../db/vectors.ts';
import { findCandidates, shrinkVectors } from './smallVectors.ts';

const LENGTH = 256;

/** As models make them: all lean one way, and a few of the numbers are much larger than the others. */
function vector(seed: number): Float32Array {
  let state = seed + 1;
  const random = () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647 - 0.5;
  };
  for (let i = 0; i < 9; i++) random();
  return normalizeVector(Array.from({ length: LENGTH }, (_, i) => (i === 7 ? 6 : random()) + (i % 3) * 0.2));
}

it('leaves out none of the best, and most of the others', () => {
  const rows = Array.from({ length: 6000 }, (_, id): [number, Float32Array] => [id, vector(id)]);
  const documents = [rows.slice(0, 10), rows.slice(10), []].map((part) => shrinkVectors(part, LENGTH));
  for (const query of [1, 2, 3].map((seed) => vector(10_000 + seed))) {
    const best = rows
      .map(([id, each]) => ({ id, score: dotProduct(query, each) }))
      .sort((a, b) => b.score - a.score)
      .slice(0, 50);
    const candidates = findCandidates(documents, query, 50);
    expect(candidates).toEqual(expect.arrayContaining(best.map(({ id }) => id)));
    expect(candidates.length).toBeLessThan(100);
    expect(candidates).toEqual(candidates.toSorted((a, b) => a - b));
  }
});

it('gives all when there are fewer', () => {
  const rows = [1, 2].map((id): [number, Float32Array] => [id, vector(id)]);
  expect(findCandidates([shrinkVectors(rows, LENGTH)], vector(3), 50)).toEqual([1, 2]);
  expect(findCandidates([], vector(3), 50)).toEqual([]);
});

it('finds the others beside a damaged one', () => {
  const damaged = vector(9).fill(Number.NaN, 3, 4);
  const rows: [number, Float32Array][] = [
    [1, vector(1)],
    [2, damaged],
    [3, vector(3)],
  ];
  expect(findCandidates([shrinkVectors(rows, LENGTH)], vector(4), 50)).toEqual([1, 3]);
});
