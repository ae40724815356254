/** What is said and written in the class on a map. What is not sent yet lies in the browser, for each class. */
import { createEffect, createRoot, createSignal } from 'solid-js';
import type { LearningSession, SessionMessage } from '../../shared/records/learning.ts';
import { keepDraft, readDraft } from '../ui/draft.ts';
import { answerTo, NOTHING_SAID, next, type Talk, type TalkEvent, type Turn, type Written } from './turn.ts';

export function createTalk() {
  const [talk, setTalk] = createSignal(NOTHING_SAID);
  let draftName: string | null = null;

  function change(update: (before: Talk) => Talk): void {
    const { draft, quote, doubts, picks, teachMode, turn } = setTalk(update);
    if (!draftName) return;
    const written: Written = { draft, quote, doubts, picks, teachMode, turn };
    const isAny = draft || quote || doubts.length > 0 || Object.keys(picks).length > 0 || turn;
    keepDraft(draftName, isAny || teachMode !== NOTHING_SAID.teachMode ? written : null);
  }
  const tell = (event: TalkEvent) => change((before) => next(before, event));

  return {
    talk,
    tell,
    /** Sets what the learner has written and ticked, and what he is told. */
    write: (part: Partial<Omit<Talk, 'messages' | 'turn'>>) => change((before) => ({ ...before, ...part })),

    /** Gives the turn that was under way when the class was left, if one was. */
    enter({ id, messages }: LearningSession): Turn | null {
      draftName = `class/${id}`;
      const written = readDraft<Written>(draftName);
      tell({ type: 'entered', messages, written });
      return written?.turn ?? null;
    },
    leave(): void {
      draftName = null;
      tell({ type: 'left' });
    },

    /** Gives the tutor's answer, or null when there will be none. */
    untilAnswered(turn: Turn): Promise<SessionMessage | null> {
      return new Promise((resolve) => {
        createRoot((dispose) =>
          createEffect(() => {
            if (talk().turn?.id === turn.id) return;
            dispose();
            resolve(answerTo(talk(), turn));
          }),
        );
      });
    },
  };
}
