/**
 * Copies of vectors that take a byte for each number. A quarter of the memory and of the time tells which vectors can be
 * among the best; only those are then compared as they are stored.
 */
import { dotProduct } from '../../db/vectors.ts';

export interface SmallVectors {
  ids: number[];
  /** How many numbers each of them has. */
  length: number;
  /** What they have in common, which is much: the bytes hold only how each one differs from it. */
  centre: Float32Array;
  /** One after the other. */
  bytes: Int8Array;
  /** What one step of a vector's bytes is worth. */
  steps: Float32Array;
  /** How far a score can be off: no further than what the bytes leave out is long. */
  errors: Float32Array;
}

const HIGHEST_BYTE = 127;
/** Where cutting off the fraction rounds. */
const ABOVE_ZERO = HIGHEST_BYTE + 0.5;
/** More than is lost where sums are kept as 32-bit floats. */
const ROUNDING = 1e-6;

/** A damaged vector is like none: it would spoil what all have in common. */
export function shrinkVectors(
  all: readonly [id: number, vector: Float32Array][],
  length: number,
): SmallVectors {
  const rows = all.filter(([, vector]) => Number.isFinite(dotProduct(vector, vector)));
  const centre = new Float32Array(length);
  for (const [, vector] of rows) for (let i = 0; i < length; i++) centre[i]! += vector[i]! / rows.length;
  const small = {
    ids: rows.map(([id]) => id),
    length,
    centre,
    bytes: new Int8Array(rows.length * length),
    steps: new Float32Array(rows.length),
    errors: new Float32Array(rows.length),
  };
  for (const [place, [, vector]] of rows.entries()) {
    let highest = 0;
    for (let i = 0; i < length; i++) highest = Math.max(highest, Math.abs(vector[i]! - centre[i]!));
    const step = highest / HIGHEST_BYTE || 1;
    small.steps[place] = step;
    const start = place * length;
    let leftOut = 0;
    for (let i = 0; i < length; i++) {
      const difference = vector[i]! - centre[i]!;
      // To the nearest whole number: `Math.round` alone would take a third of the time.
      const byte = ((difference / step + ABOVE_ZERO) | 0) - HIGHEST_BYTE;
      small.bytes[start + i] = byte;
      leftOut += (difference - byte * step) ** 2;
    }
    small.errors[place] = Math.sqrt(leftOut) + ROUNDING;
  }
  return small;
}

/** The ids of all that can be among the best, in the order given. The query has the length 1. */
export function findCandidates(all: readonly SmallVectors[], query: Float32Array, best: number): number[] {
  const least = all.map((small) => leastScores(small, query));
  const sorted = new Float32Array(least.reduce((sum, scores) => sum + scores.length, 0));
  for (let i = 0, start = 0; i < least.length; start += least[i++]!.length) sorted.set(least[i]!, start);
  const floor = sorted.sort().at(-best) ?? Number.NEGATIVE_INFINITY;
  return all.flatMap(({ ids, errors }, i) =>
    ids.filter((_, place) => least[i]![place]! + 2 * errors[place]! >= floor),
  );
}

/** What each vector scores at the least. */
function leastScores(
  { ids, length, centre, bytes, steps, errors }: SmallVectors,
  query: Float32Array,
): Float32Array {
  const common = dotProduct(query, centre);
  const scores = new Float32Array(ids.length);
  for (let place = 0, start = 0; place < ids.length; place++, start += length) {
    // Four sums at a time, as for the vectors themselves.
    let s0 = 0;
    let s1 = 0;
    let s2 = 0;
    let s3 = 0;
    let i = 0;
    for (; i + 3 < length; i += 4) {
      s0 += query[i]! * bytes[start + i]!;
      s1 += query[i + 1]! * bytes[start + i + 1]!;
      s2 += query[i + 2]! * bytes[start + i + 2]!;
      s3 += query[i + 3]! * bytes[start + i + 3]!;
    }
    for (; i < length; i++) s0 += query[i]! * bytes[start + i]!;
    scores[place] = common + (s0 + s1 + s2 + s3) * steps[place]! - errors[place]!;
  }
  return scores;
}
