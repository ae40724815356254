import type { AnimationClock } from '../animation/playhead.ts';
import type { PlaybackController } from './controller.ts';

/** By which the animation of the slide being read goes; null while nothing of a slide is spoken. */
export function narrationClock(playback: PlaybackController): AnimationClock | null {
  const step = playback.revealStep();
  if (!playback.active() || step < 0) return null;
  // On its way to the card a lecture says nothing yet.
  const paused = playback.isStill() || playback.subtitle() === '';
  return { step, voice: playback.voice(), paused, rate: playback.rate() };
}
