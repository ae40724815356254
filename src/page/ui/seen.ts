import { createEffect, createSignal, onCleanup } from 'solid-js';

/** A finger that comes down sooner was meant for what was there before. */
const UNSEEN_MS = 500;

/** Whether something has been shown for so long that a finger means it. The class "unseen" keeps its buttons from being pressed. */
export function createSeen(isShown: () => boolean): () => boolean {
  const [isSeen, setSeen] = createSignal(false);
  createEffect(() => {
    if (!isShown()) return setSeen(false);
    const timer = setTimeout(setSeen, UNSEEN_MS, true);
    onCleanup(() => clearTimeout(timer));
  });
  return isSeen;
}
