/**
 * Understands speech without listening: while there is sound, a lecture goes on by a character every fifth of a second,
 * and a pause ends a sentence.
 */
const LECTURE = '植物在叶绿体里利用光能把二氧化碳和水变成糖同时放出氧气';
const CHARACTER_MS = 200;
const PAUSE_MS = 500;
/** 200 milliseconds of 16 kHz, 16-bit mono. */
const CHUNK_BYTES = 6400;
const BYTES_PER_MS = 32;
const LOUD = 600;

export interface Utterance {
  text: string;
  definite: boolean;
  start_time: number;
}

export interface Listener {
  utterances: Utterance[];
  hear: (pcm: Uint8Array) => void;
  /** Nothing more is said. */
  end: () => void;
  hearAll: (pcm: Uint8Array) => string;
}

/** Each listener goes on where the last one stopped. */
export function createDictation(): () => Listener {
  let said = 0;
  return () => {
    const utterances: Utterance[] = [];
    let elapsed = 0;
    let sound = 0;
    let silence = 0;
    const spoken = () => utterances.find(({ definite }) => !definite);
    const end = () => {
      const utterance = spoken();
      if (!utterance) return;
      utterance.definite = true;
      utterance.text += '。';
      sound = 0;
    };
    const hear = (pcm: Uint8Array) => {
      const length = pcm.length / BYTES_PER_MS;
      if (isLoud(pcm)) {
        if (!spoken()) utterances.push({ text: '', definite: false, start_time: elapsed });
        silence = 0;
        for (sound += length; sound >= CHARACTER_MS; sound -= CHARACTER_MS) {
          spoken()!.text += LECTURE[said++ % LECTURE.length];
        }
      } else {
        silence += length;
        if (silence >= PAUSE_MS) end();
      }
      elapsed += length;
    };
    const hearAll = (pcm: Uint8Array) => {
      for (let start = 0; start < pcm.length; start += CHUNK_BYTES)
        hear(pcm.subarray(start, start + CHUNK_BYTES));
      end();
      return utterances.map(({ text }) => text).join('');
    };
    return { utterances, hear, end, hearAll };
  };
}

function isLoud(pcm: Uint8Array): boolean {
  const samples = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  for (let at = 0; at + 1 < pcm.length; at += 2) {
    if (Math.abs(samples.getInt16(at, true)) > LOUD) return true;
  }
  return false;
}
