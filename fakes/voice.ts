/**
 * A voice without words: every syllable is a soft tone that goes the way of a Chinese tone, and marks are pauses. So a
 * lecture can be heard, and lasts as long as a spoken one.
 */
import { buildWav } from '../src/shared/wav.ts';

const SAMPLE_RATE = 24_000;

const SOUND = /[\u3040-\u30ff\u3400-\u9fff]|[a-z]{1,3}|\d|[，、：,:]|[。！？；!?;\n]|\.(?!\d)/gi;
const WEAK_MARK = /[，、：,:]/;
const STRONG_MARK = /[。！？；!?;.\n]/;
const SYLLABLE_S = 0.2;
const WEAK_PAUSE_S = 0.2;
const STRONG_PAUSE_S = 0.4;
const FADE_S = 0.03;

/** How far the pitch goes up or down during a syllable. */
const TONES = [0, 0.25, -0.12, -0.3];

/** One wave of each vowel, made of its overtones. */
const VOWELS = [
  [1, 0.6, 0.35, 0.1],
  [1, 0.15, 0.05, 0.2],
  [1, 0.4, 0.05, 0.02],
].map((overtones) =>
  Float32Array.from({ length: 256 }, (_, i) =>
    overtones.reduce((sum, loud, n) => sum + loud * Math.sin((2 * Math.PI * (n + 1) * i) / 256), 0),
  ),
);

export function speak(text: string, voice: string): Uint8Array {
  const sounds = text.match(SOUND) ?? [];
  const lengths = sounds.map((sound) => Math.round(secondsOf(sound) * SAMPLE_RATE));
  const samples = new Int16Array(lengths.reduce((sum, length) => sum + length, SAMPLE_RATE / 10));
  let start = 0;
  sounds.forEach((sound, i) => {
    const end = start + lengths[i]!;
    if (!isMark(sound)) sing(samples.subarray(start, end), sound.codePointAt(0)!, pitchOf(voice));
    start = end;
  });
  return buildWav(new Uint8Array(samples.buffer), {
    sampleRate: SAMPLE_RATE,
    channels: 1,
    bitsPerSample: 16,
  });
}

function isMark(sound: string): boolean {
  return WEAK_MARK.test(sound) || STRONG_MARK.test(sound);
}

function secondsOf(sound: string): number {
  if (WEAK_MARK.test(sound)) return WEAK_PAUSE_S;
  return STRONG_MARK.test(sound) ? STRONG_PAUSE_S : SYLLABLE_S;
}

function sing(samples: Int16Array, code: number, pitch: number): void {
  const vowel = VOWELS[code % VOWELS.length]!;
  const tone = TONES[code % TONES.length]!;
  const fade = FADE_S * SAMPLE_RATE;
  let phase = 0;
  for (let i = 0; i < samples.length; i++) {
    phase = (phase + (pitch * (1 + (tone * i) / samples.length)) / SAMPLE_RATE) % 1;
    const loudness = Math.min(1, i / fade, (samples.length - i) / fade);
    samples[i] = vowel[Math.floor(phase * vowel.length)]! * loudness * 6000;
  }
}

/** Every voice has a height of its own. */
function pitchOf(voice: string): number {
  let sum = 0;
  for (const character of voice) sum = (sum * 31 + character.codePointAt(0)!) % 997;
  return 110 + (sum % 130);
}
