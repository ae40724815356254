import type { Slide } from '../../../shared/deck.ts';
import { estimateNarrationSeconds } from '../../../shared/sentences.ts';

/** When each step of a slide is spoken, in seconds. Its animation was made for the same times. */
export interface AnimationTimeline {
  starts: number[];
  durations: number[];
  total: number;
}

export function animationTimeline(slide: Slide | undefined): AnimationTimeline | null {
  if (!slide || slide.steps.length === 0) return null;
  const durations = slide.steps.map((step) => estimateNarrationSeconds(step.say));
  let total = 0;
  const starts = durations.map((duration) => {
    total += duration;
    return total - duration;
  });
  return { starts, durations, total };
}
