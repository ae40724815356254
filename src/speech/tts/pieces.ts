/** What the volcano service and the gateway of the built-in one have in common: short texts, one request for each. */
import { joinWavs } from '../../shared/wav.ts';

export const SPEECH_PIECE_WEIGHT = 300;
export const SPEECH_OK_CODE = 3000;
export const PIECE_TIMEOUT_MS = 60_000;

/** One after another, so that one long text doesn't use up what the service allows at once. */
export async function synthesizePieces(
  pieces: string[],
  synthesize: (piece: string) => Promise<Uint8Array>,
): Promise<Uint8Array> {
  const wavs: Uint8Array[] = [];
  for (const piece of pieces) wavs.push(await synthesize(piece));
  return wavs.length === 1 ? wavs[0]! : joinWavs(wavs);
}

export function audioOptions(voice: string) {
  return { voice_type: voice, encoding: 'wav', speed_ratio: 1, volume_ratio: 1, pitch_ratio: 1 };
}

export function textToSpeak(text: string) {
  return { text, text_type: 'plain', operation: 'query' };
}

/** Empty when the answer brings none. */
export function audioOf({ data }: Record<string, unknown>): Uint8Array {
  return Buffer.from(typeof data === 'string' ? data : '', 'base64');
}
