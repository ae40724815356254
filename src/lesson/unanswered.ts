import { beginTurn, endTurn, getSession } from '../db/sessions.ts';
import { failureMessage, noteEnd } from '../db/storageFailure.ts';
import type { LearnerPaper, LearnerTurn } from '../shared/api/learning.ts';
import type { TurnResult } from '../shared/records/learning.ts';

/** By the name of its turn, what the tutor was told, and the answer that is to come. */
const underWay = new Map<string, { said: string; answer: Promise<TurnResult> }>();

/**
 * Keeps the learner's words while the tutor thinks: the page from which they came may be gone by then. Who says the same
 * meanwhile, on another device or with a second press, gets the same answer.
 */
export async function keepUntilAnswered(
  turn: LearnerTurn | LearnerPaper,
  answer: () => Promise<TurnResult>,
): Promise<TurnResult> {
  const { session_id, turn_id } = turn;
  // Whoever sends without a name for his turn waits for the answer himself.
  if (!turn_id) return answer();
  const said = wordsOf(turn);
  const waiting = getSession(session_id)?.unanswered;
  const asked = waiting?.failure === null ? underWay.get(waiting.id) : undefined;
  if (asked?.said === said) return asked.answer;

  const next = keep(turn, turn_id, answer).finally(() => underWay.delete(turn_id));
  underWay.set(turn_id, { said, answer: next });
  return next;
}

function wordsOf(turn: LearnerTurn | LearnerPaper): string {
  const { answer = '', buddy_indices = [] } = turn;
  return JSON.stringify([answer, buddy_indices, 'picks' in turn && [turn.message_index, turn.picks]]);
}

async function keep(
  turn: LearnerTurn | LearnerPaper,
  id: string,
  answer: () => Promise<TurnResult>,
): Promise<TurnResult> {
  const { session_id, answer: words = '', buddy_indices = [], teach_mode = 'explain' } = turn;
  const paper = 'message_index' in turn ? turn.message_index : null;
  beginTurn(session_id, {
    id,
    answer: words,
    doubts: buddy_indices,
    teachMode: teach_mode,
    paper,
    failure: null,
  });
  try {
    const result = await answer();
    endTurn(session_id, id, result.reply ? null : '');
    return result;
  } catch (error) {
    noteEnd(() => endTurn(session_id, id, failureMessage(error)));
    throw error;
  }
}
