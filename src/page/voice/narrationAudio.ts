/** A single text read aloud, such as the next question. The page reads one at a time. */
import { createAudioPlayer } from './audioPlayer.ts';
import { speechAddress } from './speechAddress.ts';

const player = createAudioPlayer();
let reading = 0;

/** Quietly gives up when there is no voice, or when something else is to be read meanwhile. */
export async function speakWithAgentVoice(text: string, agentId: number | null = null): Promise<void> {
  if (!text.trim()) return;
  stopNarrationAudio();
  const own = reading;
  const address = await speechAddress(text.trim(), agentId).catch(() => null);
  if (address && own === reading) await player.play(address);
}

export function stopNarrationAudio(): void {
  reading++;
  player.stop();
}
