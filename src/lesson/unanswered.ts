import { beginTurn, endTurn } from '../db/sessions.ts';
import { failureMessage, noteEnd } from '../db/storageFailure.ts';
import type { LearnerPaper, LearnerTurn } from '../shared/api/learning.ts';
import type { TurnResult } from '../shared/records/learning.ts';

/** Keeps the learner's words while the tutor thinks: the page from which they came may be gone by then. */
export async function keepUntilAnswered(
  turn: LearnerTurn | LearnerPaper,
  answer: () => Promise<TurnResult>,
): Promise<TurnResult> {
  const { session_id, turn_id, answer: words = '', buddy_indices = [], teach_mode = 'explain' } = turn;
  // Whoever sends without a name for his turn waits for the answer himself.
  if (!turn_id) return answer();
  const paper = 'message_index' in turn ? turn.message_index : null;
  beginTurn(session_id, {
    id: turn_id,
    answer: words,
    doubts: buddy_indices,
    teachMode: teach_mode,
    paper,
    failure: null,
  });
  try {
    const result = await answer();
    endTurn(session_id, turn_id, result.reply ? null : '');
    return result;
  } catch (error) {
    noteEnd(() => endTurn(session_id, turn_id, failureMessage(error)));
    throw error;
  }
}
