import { beginTurn, endTurn, getSession } from '../db/sessions.ts';
import { failureMessage, noteEnd } from '../db/storageFailure.ts';
import type { LearnerPaper, LearnerTurn } from '../shared/api/learning.ts';
import type { TurnResult } from '../shared/records/learning.ts';

/** By what the tutor was told, the name of that turn, and the answer that is to come. */
const underWay = new Map<string, { id: string; answer: Promise<TurnResult> }>();

/**
 * Keeps the learner's words while the tutor thinks: the page from which they came may be gone by then. Who says the same
 * meanwhile, on another device or with a second press, gets the same answer.
 */
export async function keepUntilAnswered(
  turn: LearnerTurn | LearnerPaper,
  answer: () => Promise<TurnResult>,
): Promise<TurnResult> {
  const { turn_id } = turn;
  // Whoever sends without a name for his turn waits for the answer himself.
  if (!turn_id) return answer();
  const said = wordsOf(turn);
  const asked = underWay.get(said);
  if (asked && isWaiting(turn.session_id, asked.id)) return asked.answer;

  const next = keep(turn, turn_id, answer).finally(() => {
    if (underWay.get(said)?.id === turn_id) underWay.delete(said);
  });
  underWay.set(said, { id: turn_id, answer: next });
  return next;
}

/** Its call can go on when it has been answered already: the tutor may be writing a quiz. */
function isWaiting(sessionId: number, turnId: string): boolean {
  const { id, failure } = getSession(sessionId)?.unanswered ?? {};
  return id === turnId && failure === null;
}

function wordsOf(turn: LearnerTurn | LearnerPaper): string {
  const { session_id, answer = '', buddy_indices = [] } = turn;
  const paper = 'picks' in turn && [turn.message_index, turn.picks];
  return JSON.stringify([session_id, answer, buddy_indices, paper]);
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
