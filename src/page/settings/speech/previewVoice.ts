import { bytesToBase64 } from '../../../shared/api/binary.ts';
import { buildWav } from '../../../shared/wav.ts';

const SILENCE = `data:audio/wav;base64,${bytesToBase64(
  buildWav(new Uint8Array(1600), { sampleRate: 8000, channels: 1, bitsPerSample: 16 }),
)}`;

/** One voice at a time, whichever panel asks. */
let player: HTMLAudioElement | undefined;

/**
 * Plays what `synthesize` brings, and answers false when that is nothing. To be called by a click: phones only let an
 * element sound that began to play in that moment, so it begins with silence while the voice is still being made.
 */
export async function previewVoice(synthesize: () => Promise<{ dataUrl: string } | null>): Promise<boolean> {
  player ??= new Audio();
  player.src = SILENCE;
  player.play().catch(() => {});
  const sound = await synthesize();
  if (!sound) return false;
  player.src = sound.dataUrl;
  await player.play();
  return true;
}
