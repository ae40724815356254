import { createAudioPlayer } from '../../voice/audioPlayer.ts';

/** One voice at a time, whichever panel asks. */
const player = createAudioPlayer();

/**
 * Plays what `synthesize` brings, and answers false when that is nothing. To be called by a click: without one browsers
 * play no sound, and the voice is made only after it.
 */
export async function previewVoice(synthesize: () => Promise<{ dataUrl: string } | null>): Promise<boolean> {
  player.stop();
  void player.unlock();
  const sound = await synthesize();
  if (!sound) return false;
  // How it ends no longer matters once it has begun.
  return new Promise((resolve, reject) => {
    player
      .play(sound.dataUrl, { onStart: () => resolve(true) })
      .then(() => reject(new Error('这台设备放不出这段声音')));
  });
}
