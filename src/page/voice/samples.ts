/** Recorded speech as samples from -1 to 1, at the rate that speech recognition takes. */
import { buildWav } from '../../shared/wav.ts';

export const ASR_SAMPLE_RATE = 16_000;
/** Sound with a lower peak counts as silence. */
export const SILENT_PEAK = 0.002;

export function peakAmplitude(samples: Float32Array): number {
  let peak = 0;
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample));
  return peak;
}

export function resampleLinear(samples: Float32Array, from: number, to: number): Float32Array {
  if (from === to || samples.length === 0) return samples;
  const ratio = to / from;
  const last = samples.length - 1;
  return Float32Array.from({ length: Math.max(1, Math.floor(samples.length * ratio)) }, (_, i) => {
    const position = i / ratio;
    const before = Math.floor(position);
    const share = position - before;
    return samples[before]! * (1 - share) + samples[Math.min(before + 1, last)]! * share;
  });
}

export function joinSamples(parts: readonly Float32Array[]): Float32Array {
  const joined = new Float32Array(countSamples(parts));
  let end = 0;
  for (const part of parts) {
    joined.set(part, end);
    end += part.length;
  }
  return joined;
}

export function countSamples(parts: readonly Float32Array[]): number {
  return parts.reduce((count, part) => count + part.length, 0);
}

/** 16 bits for each sample, the low byte first. */
export function floatToPcm16(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const pcm = new Uint8Array(samples.length * 2);
  const view = new DataView(pcm.buffer);
  samples.forEach((sample, i) => {
    const level = Math.max(-1, Math.min(1, sample));
    view.setInt16(i * 2, level * (level < 0 ? 32_768 : 32_767), true);
  });
  return pcm;
}

export function floatToWav(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const format = { sampleRate: ASR_SAMPLE_RATE, channels: 1, bitsPerSample: 16 };
  return buildWav(floatToPcm16(samples), format);
}
