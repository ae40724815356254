/* Runs on the audio thread, and so hands the page every sample of the microphone, however busy the page is. */
const BLOCK_FRAMES = 4096;

registerProcessor(
  'microphone-blocks',
  class extends AudioWorkletProcessor {
    block = new Float32Array(BLOCK_FRAMES);
    filled = 0;

    process([[samples = []]]) {
      for (const sample of samples) {
        this.block[this.filled++] = sample;
        if (this.filled < BLOCK_FRAMES) continue;
        this.port.postMessage(this.block);
        this.filled = 0;
      }
      return true;
    }
  },
);
