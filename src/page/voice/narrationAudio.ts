/** A single text read aloud, such as the next question. The page reads one at a time. */
import { latest } from '../ui/latest.ts';
import { createAudioPlayer } from './audioPlayer.ts';
import { speechAddress } from './speechAddress.ts';

const player = createAudioPlayer();
const reading = latest();

/** Quietly gives up when there is no voice, or when something else is to be read meanwhile. */
export async function speakWithAgentVoice(text: string, agentId: number | null = null): Promise<void> {
  if (!text.trim()) return;
  stopNarrationAudio();
  const isWanted = reading.follow();
  const address = await speechAddress(text.trim(), agentId).catch(() => null);
  if (address && isWanted()) await player.play(address);
}

export function stopNarrationAudio(): void {
  reading.end();
  player.stop();
}
