/** The learner takes back what was said, from one message on. */
import { archiveMessages, changeMessages, getSession, keepTakenBack, updateSession } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { LOST_LESSON, type SessionMessage } from '../shared/records/learning.ts';
import { isStepDone } from './progress.ts';
import { reopenClass } from './sessions.ts';

/** The conversation as it was goes into the archive. The class goes on with the first step that is no longer finished. */
export function recallMessages(sessionId: number, shown: SessionMessage[] | null, index: number): void {
  storeTogether(() => {
    const session = getSession(sessionId);
    const messages = shown ?? session?.messages ?? [];
    if (!session || !Number.isInteger(index) || index < 0 || index >= messages.length) return;
    archiveMessages(sessionId, messages, index);
    const kept = messages.slice(0, index);
    changeMessages(sessionId, () => kept);
    const taken = messages.slice(index);
    const withCards = taken.filter(({ nodeChanges, quiz }) => nodeChanges || quiz);
    keepTakenBack(sessionId, [...withCards, ...session.taken_back]);
    const unfinished = taken.flatMap(({ step = LOST_LESSON }) =>
      step === LOST_LESSON || isStepDone(kept, step) ? [] : step,
    );
    const step = Math.min(session.current_step_index, ...unfinished);
    updateSession(sessionId, { current_step_index: step });
    // Whoever wants to hear the end again is in the class.
    if (session.status === 'completed') reopenClass(session);
  });
}
