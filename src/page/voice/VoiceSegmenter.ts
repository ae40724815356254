import { ASR_SAMPLE_RATE, countSamples, joinSamples, peakAmplitude, SILENT_PEAK } from './samples.ts';

const MAX_UTTERANCE_SECONDS = 20;
/** Quiet that ends an utterance, once it holds enough voice to be more than a click. */
const END_SILENCE_SECONDS = 0.35;
const MIN_VOICED_SECONDS = 0.3;

/** Cuts speech into utterances at its pauses. */
export class VoiceSegmenter {
  #chunks: Float32Array[] = [];
  /** Samples of the chunks with voice, and of the quiet ones since the last of them. */
  #voiced = 0;
  #silentTail = 0;

  /** Gives the utterance that ends with this chunk, if one does. */
  push(chunk: Float32Array): Float32Array | null {
    const isVoiced = peakAmplitude(chunk) >= SILENT_PEAK;
    if (!isVoiced && this.#voiced === 0) return null;
    this.#chunks.push(chunk);
    if (isVoiced) this.#voiced += chunk.length;
    this.#silentTail = isVoiced ? 0 : this.#silentTail + chunk.length;
    const hasEnded =
      this.#voiced >= MIN_VOICED_SECONDS * ASR_SAMPLE_RATE &&
      this.#silentTail >= END_SILENCE_SECONDS * ASR_SAMPLE_RATE;
    const isFull = countSamples(this.#chunks) >= MAX_UTTERANCE_SECONDS * ASR_SAMPLE_RATE;
    return hasEnded || isFull ? this.flush() : null;
  }

  /** Gives what has been said since the last utterance. */
  flush(): Float32Array | null {
    const utterance = this.#voiced > 0 ? joinSamples(this.#chunks) : null;
    this.#chunks = [];
    this.#voiced = 0;
    this.#silentTail = 0;
    return utterance;
  }
}
