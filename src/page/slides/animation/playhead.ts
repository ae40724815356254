/** The time that an animation shows: led by a lecture, or running on its own, over and over. */
import type { AnimationTimeline } from './timeline.ts';

/** Where a lecture is in the slide that it narrates. */
export interface AnimationClock {
  step: number;
  voice: boolean;
  paused: boolean;
  rate: number;
}

export function createPlayhead({ starts, durations, total }: AnimationTimeline) {
  let step = -1;
  let inStep = 0;
  let alone = 0;

  /** The time after so many more seconds. */
  return (elapsed: number, clock: AnimationClock | null): number => {
    if (!clock) {
      step = -1;
      alone = (alone + elapsed) % total;
      return alone;
    }
    const next = Math.min(clock.step, starts.length - 1);
    if (next !== step) inStep = 0;
    step = next;
    // Without a voice to follow, each step shows what it comes to.
    if (!clock.voice) inStep = durations[step]!;
    else if (!clock.paused) inStep = Math.min(durations[step]!, inStep + elapsed * clock.rate);
    return starts[step]! + inStep;
  };
}
