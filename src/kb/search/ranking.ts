/** High enough that the first places of one list don't outweigh being found by both. */
const RRF_K = 60;

interface RankedTwice {
  id: number;
  /** Counted from 1; null when that channel did not find it. */
  vectorRank: number | null;
  keywordRank: number | null;
}

/** Reciprocal rank fusion: best first, equal ones in their given order. */
export function fuseReciprocalRanks(entries: readonly RankedTwice[]): { id: number; score: number }[] {
  const share = (rank: number | null) => (rank === null ? 0 : 1 / (RRF_K + rank));
  return entries
    .map(({ id, vectorRank, keywordRank }) => ({ id, score: share(vectorRank) + share(keywordRank) }))
    .sort((a, b) => b.score - a.score);
}

/** The first always comes along, however long; a later one that is too long leaves its room to shorter ones. */
export function packByTokenBudget<Chunk extends { tokenCount: number }>(
  chunks: readonly Chunk[],
  budget: number,
): Chunk[] {
  const kept: Chunk[] = [];
  let used = 0;
  for (const chunk of chunks) {
    if (used >= budget) break;
    if (kept.length > 0 && used + chunk.tokenCount > budget) continue;
    kept.push(chunk);
    used += chunk.tokenCount;
  }
  return kept;
}
