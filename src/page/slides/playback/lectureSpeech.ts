import { createEffect, createRoot } from 'solid-js';
import type { Speech } from '../../voice/call/speech.ts';
import type { PlaybackController } from './controller.ts';

/**
 * The lecture that is playing, as the answer in a voice call: talking over it holds it, and it goes on where it was. When
 * the user holds it by hand, it is their turn.
 */
export function lectureSpeech({ active, isPlaying, toggle }: PlaybackController): Speech {
  return {
    play() {
      if (active() && !isPlaying()) toggle();
      return new Promise((resolve) => {
        createRoot((dispose) =>
          createEffect(() => {
            if (isPlaying()) return;
            dispose();
            resolve();
          }),
        );
      });
    },
    stop() {
      if (isPlaying()) toggle();
    },
  };
}

/** What a voice call begins with: a lecture that is playing can be talked over like an answer. */
export const lectureInCall = (playback: PlaybackController): Speech | string =>
  playback.isPlaying() ? lectureSpeech(playback) : '';
