/**
 * The time of a lecture, which stands still while the lecture is paused or held. Each run of a lecture takes the place of
 * the one before, whose waits end at once: after every wait a run asks whether it is still the current one.
 */
import { createSignal } from 'solid-js';
import { latest } from '../../ui/latest.ts';

export interface Run {
  isCurrent(): boolean;
  /** So many milliseconds, pauses not counted. */
  wait(ms: number): Promise<void>;
  whilePaused(): Promise<void>;
  /** Until the user goes on to another sentence, or ends the lecture. */
  untilReplaced(): Promise<void>;
}

export function createClock() {
  const [paused, writePaused] = createSignal(false);
  const [held, writeHeld] = createSignal(false);
  const isStill = () => paused() || held();
  const waiting = new Set<() => void>();
  let current: Run | null = null;
  /** What the user has started or ended. */
  const decisions = latest();

  /** Until the lecture is paused, held, resumed or replaced, or the time is over. */
  function change(ms?: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = ms === undefined ? undefined : setTimeout(wake, ms);
      function wake(): void {
        clearTimeout(timer);
        waiting.delete(wake);
        resolve();
      }
      waiting.add(wake);
    });
  }

  function wakeAll(): void {
    for (const wake of [...waiting]) wake();
  }

  function replaceRun(next: Run | null): void {
    current = next;
    decisions.end();
    wakeAll();
  }

  return {
    /** By the user, or because the map is not in front. */
    paused,
    setPaused(value: boolean): void {
      writePaused(value);
      wakeAll();
    },
    /** For a moment only, as one does who is interrupted. */
    setHeld(value: boolean): void {
      writeHeld(value);
      wakeAll();
    },
    /** For either reason. */
    isStill,

    begin(): Run {
      const run: Run = {
        isCurrent: () => run === current,
        async wait(ms) {
          let left = ms;
          while (run.isCurrent() && left > 0) {
            const since = performance.now();
            const counts = !isStill();
            await change(counts ? left : undefined);
            if (counts) left -= performance.now() - since;
          }
        },
        async whilePaused() {
          while (run.isCurrent() && isStill()) await change();
        },
        async untilReplaced() {
          while (run.isCurrent()) await change();
        },
      };
      replaceRun(run);
      return run;
    },
    end: () => replaceRun(null),

    /** For what comes by itself: tells whether the user has started or ended anything since. */
    watch: decisions.follow,
    /** For a start that has to wait before it can begin: tells whether it is still what was wanted last. */
    claim: decisions.begin,
  };
}

export type Clock = ReturnType<typeof createClock>;
