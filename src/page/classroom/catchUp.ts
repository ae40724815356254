import { createEffect, createSignal, on, onCleanup } from 'solid-js';
import { EVENTS_RESUMED } from '../../bridge/webBridge.ts';
import type { LearningController } from './learningSession.ts';

/**
 * Keeps an open class up to date with what was not said on this page: the learner may go on with it on another device, an
 * AI may sit in his place, and an answer may come after the page was loaded again.
 */
export function catchUp(learning: LearningController): void {
  const { learningState, talk, loading, buddyThinking } = learning;
  /** How long the conversation is by now, or NaN when something else has changed. Null when nothing was heard. */
  const [heard, setHeard] = createSignal<number | null>(null);
  const isResting = () => !loading() && !buddyThinking();

  async function read(): Promise<void> {
    const id = learningState().session!.id;
    const known = talk().messages.length;
    const messages = await learning.reloadMessages();
    if (learningState().session?.id !== id) return;
    for (const message of messages.slice(known)) {
      if (message.nodeChanges) learning.turnUndo.record(id, message);
    }
  }

  createEffect(
    on([heard, isResting], ([count, resting]) => {
      if (count === null || !resting) return;
      setHeard(null);
      // What the page has brought about itself it shows already.
      if (count !== talk().messages.length) void read();
    }),
  );
  onCleanup(
    desktopAPI.onSessionChanged(({ session_id, messages = Number.NaN }) => {
      if (session_id === learningState().session?.id) setHeard(messages);
    }),
  );
  const onResumed = () => setHeard(Number.NaN);
  window.addEventListener(EVENTS_RESUMED, onResumed);
  onCleanup(() => window.removeEventListener(EVENTS_RESUMED, onResumed));
}
