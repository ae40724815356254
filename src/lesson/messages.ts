/** What a turn leaves in the conversation of its class. */
import { changeMessages, forgetTakenBack } from '../db/sessions.ts';
import type { AppliedChanges } from '../maps/nodeChanges.ts';
import { renderMindmapOutline } from '../maps/outline.ts';
import { log } from '../shared/log.ts';
import { OPENING_WORDS, type SessionMessage } from '../shared/records/learning.ts';
import type { OutlineNode } from '../shared/records/mindmap.ts';

interface TurnRecord {
  learner: { answer: string; turnId?: string; logId?: number | null; classmateIndices?: readonly number[] };
  /** The tutor's message, with the changes of the map that it has brought. */
  tutor: SessionMessage;
  applied: AppliedChanges;
  /** The map before the turn. */
  mindmapNodes: readonly OutlineNode[];
  /** The step of the plan to which both messages belong; none when the class ends. */
  step?: number;
  /** That step, if it is done, and later ones that the learner knows already. */
  finished: readonly number[];
}

let lastMarker = 0;

/** Gives the tutor's message as it is stored. */
export function storeTurn(sessionId: number, record: TurnRecord): SessionMessage {
  const { learner, applied, step, finished } = record;
  let tutor = record.tutor;
  const write = (stored: SessionMessage[]) => {
    const needsSnapshot =
      step !== undefined && !stored.some((message) => message.step === step && message.mindmapSnapshot);
    tutor = {
      ...tutor,
      ...broughtChanges(stored, applied),
      ...(step !== undefined && { step }),
      ...(finished.length > 0 && { stepDone: true }),
      ...(finished.length > 1 && { stepsKnown: finished.slice(1) }),
      ...(needsSnapshot && { mindmapSnapshot: renderMindmapOutline(record.mindmapNodes) }),
    };
    const said: SessionMessage[] = learner.answer.trim()
      ? [{ role: 'user', content: learner.answer, step, llmLogId: learner.logId }]
      : [];
    return [...withAsked(stored, learner.classmateIndices ?? [], step), ...said, tutor];
  };
  changeMessages(sessionId, write, learner.turnId);
  // The class opens by itself, and a preview teaches nothing: what is left on the map is still to be decided.
  if (learner.answer !== OPENING_WORDS && tutor.action !== 'preview_segment') forgetTakenBack(sessionId);
  return tutor;
}

/** What a message tells of its changes, if it has brought any. */
export function broughtChanges(
  stored: readonly SessionMessage[],
  { changes, version }: AppliedChanges,
): Pick<SessionMessage, 'nodeChanges'> {
  return changes.length > 0 ? { nodeChanges: { markerId: nextUndoMarkerId(stored), version, changes } } : {};
}

/** Above all that the class has stored, since the counter begins anew with each start of the host. */
function nextUndoMarkerId(stored: readonly SessionMessage[]): number {
  lastMarker = Math.max(lastMarker, ...stored.map(({ nodeChanges }) => nodeChanges?.markerId ?? 0)) + 1;
  return lastMarker;
}

/** The learner has asked these classmates' questions aloud: from now on they belong to the step where they are answered. */
function withAsked(
  messages: SessionMessage[],
  indices: readonly number[],
  step: number | undefined,
): SessionMessage[] {
  const marked = [...messages];
  for (const index of indices) {
    const question = marked[index];
    if (question?.role === 'buddy') marked[index] = { ...question, asked: true, step };
    else log.warn(`[LearningController] 学伴提问的下标 ${index} 已不对应学伴消息，跳过这条`);
  }
  return marked;
}
