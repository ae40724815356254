/** When a node is to be recalled again. Its flashcards have schedules of their own. */
import { stepCard } from '../../cards/fsrs.ts';
import {
  getRecallSchedule,
  insertRecallScores,
  saveRecallSchedule,
} from '../../db/practice/recallSchedules.ts';
import type { Grade } from '../../shared/records/flashcard.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';
import { RECALLED_AT, type RecallSettlement } from '../../shared/records/recall.ts';

/** From a score of 0 to 10. */
export function recallRatingFromScore(score: number): Grade {
  if (score >= 9) return 4;
  if (score >= RECALLED_AT) return 3;
  return score >= 3 ? 2 : 1;
}

/** Gives the time of the next recall. */
export function stepNodeRecall(nodeId: number, rating: Grade): number | null {
  const schedule = stepCard(getRecallSchedule(nodeId), rating, new Date());
  saveRecallSchedule(nodeId, schedule);
  return schedule.next_review;
}

/** Each counts for the node that it is about, also for a child. To be called within a transaction. */
export function recordSettledScores(
  mindmapId: number,
  sessionId: number,
  settled: readonly RecallSettlement[],
): MapChange {
  const scored = insertRecallScores(mindmapId, sessionId, settled);
  for (const { node_id, score } of settled) stepNodeRecall(node_id, recallRatingFromScore(score));
  return scored;
}
