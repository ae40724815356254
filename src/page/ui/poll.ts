import { createEffect, createMemo, onCleanup } from 'solid-js';

/**
 * Does `work` every `ms` milliseconds while `condition` holds, for what no event tells of:
 *
 *   usePoll(3000, lessons.reload, () => lessons()?.some(isBeingPrepared));
 *
 * A turn is left out while the last one still waits for its answer.
 */
export function usePoll(ms: number, work: () => unknown, condition: () => unknown = () => true): void {
  const wanted = createMemo(() => Boolean(condition()));
  createEffect(() => {
    if (!wanted()) return;
    let waiting = false;
    const timer = setInterval(async () => {
      if (waiting) return;
      waiting = true;
      try {
        await work();
      } catch (error) {
        console.warn('A repeated question failed:', error);
      }
      waiting = false;
    }, ms);
    onCleanup(() => clearInterval(timer));
  });
}
