import { type ParsedWav, parseWav } from '../../shared/wav.ts';

export interface Utterance {
  pcm: Uint8Array;
  /** Null when the header doesn't tell. */
  seconds: number | null;
}

/** One utterance as the page recorded it, a WAV file. */
export function readUtterance(bytes: Uint8Array): Utterance {
  const wav = parseWav(bytes);
  if (!wav) throw new Error('ASR 传入的音频不是合法 wav，读不出采样参数');
  return { pcm: wav.pcm, seconds: wavDurationSeconds(wav) };
}

function wavDurationSeconds({ pcm, format }: ParsedWav): number | null {
  const byteRate = (format.sampleRate * format.channels * format.bitsPerSample) / 8;
  return byteRate === 0 ? null : pcm.length / byteRate;
}
