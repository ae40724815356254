/**
 * WAV files of PCM audio as bytes. Speech services send them in pieces, and as streams whose header was written before
 * the length was known.
 */

interface WavFormat {
  sampleRate: number;
  channels: number;
  bitsPerSample: number;
}

export interface ParsedWav {
  pcm: Uint8Array;
  format: WavFormat;
}

const HEADER_BYTES = 44;
const CHUNK_HEAD_BYTES = 8;

/** Null when the bytes are no readable WAV. */
export function parseWav(bytes: Uint8Array): ParsedWav | null {
  const data = findData(bytes);
  return data?.format ? { pcm: copyOf(bytes, data.start, data.end), format: data.format } : null;
}

export function buildWav(pcm: Uint8Array, format: WavFormat): Uint8Array<ArrayBuffer> {
  const { sampleRate, channels, bitsPerSample } = format;
  const frameBytes = (channels * bitsPerSample) / 8;
  const wav = new Uint8Array(HEADER_BYTES + pcm.length);
  const view = new DataView(wav.buffer);
  writeFourCC(view, 0, 'RIFF');
  view.setUint32(4, wav.length - 8, true);
  writeFourCC(view, 8, 'WAVE');
  writeFourCC(view, 12, 'fmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * frameBytes, true);
  view.setUint16(32, frameBytes, true);
  view.setUint16(34, bitsPerSample, true);
  writeFourCC(view, 36, 'data');
  view.setUint32(40, pcm.length, true);
  wav.set(pcm, HEADER_BYTES);
  return wav;
}

/** One file with the sound of all, in the first one's format. */
export function joinWavs(wavs: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const parts = wavs.map((wav) => {
    const parsed = parseWav(wav);
    if (!parsed) throw new Error('语音合成返回的音频不是 wav，接不成一段');
    return parsed;
  });
  const pcm = new Uint8Array(parts.reduce((length, part) => length + part.pcm.length, 0));
  let end = 0;
  for (const part of parts) {
    pcm.set(part.pcm, end);
    end += part.pcm.length;
  }
  return buildWav(pcm, parts[0]!.format);
}

/** A copy that ends with its sound and says so in its header; what is no WAV is copied as it is. */
export function fixWavSizes(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const data = findData(bytes);
  const wav = copyOf(bytes, 0, data?.end);
  if (data) {
    const view = viewOf(wav);
    view.setUint32(4, wav.length - 8, true);
    view.setUint32(data.start - 4, wav.length - data.start, true);
  }
  return wav;
}

/** Whether the sizes in the first bytes of a file fit its length. */
export function isWavHeaderConsistent(head: Uint8Array, fileSize: number): boolean {
  const data = findData(head);
  if (!data || fileSize < HEADER_BYTES) return false;
  return viewOf(head).getUint32(4, true) === fileSize - 8 && data.declaredSize === fileSize - data.start;
}

interface DataChunk {
  start: number;
  /** At most the end of the bytes. */
  end: number;
  declaredSize: number;
  format: WavFormat | null;
}

function findData(bytes: Uint8Array): DataChunk | null {
  const view = viewOf(bytes);
  if (bytes.length < 12 || readFourCC(view, 0) !== 'RIFF' || readFourCC(view, 8) !== 'WAVE') return null;
  let format: WavFormat | null = null;
  let start = 12 + CHUNK_HEAD_BYTES;
  while (start <= bytes.length) {
    const id = readFourCC(view, start - 8);
    const declaredSize = view.getUint32(start - 4, true);
    if (id === 'data') {
      // A stream whose header was never filled in may say that it is empty.
      const size = declaredSize || bytes.length;
      return { start, end: Math.min(start + size, bytes.length), declaredSize, format };
    }
    if (id === 'fmt ' && declaredSize >= 16 && start + 16 <= bytes.length) format = readFormat(view, start);
    // Chunks begin at even places.
    start += declaredSize + (declaredSize % 2) + CHUNK_HEAD_BYTES;
  }
  return null;
}

function readFormat(view: DataView, start: number): WavFormat {
  return {
    channels: view.getUint16(start + 2, true),
    sampleRate: view.getUint32(start + 4, true),
    bitsPerSample: view.getUint16(start + 14, true),
  };
}

/** The `slice` of Node's buffers copies nothing. */
function copyOf(bytes: Uint8Array, start: number, end?: number): Uint8Array<ArrayBuffer> {
  return new Uint8Array(bytes.subarray(start, end));
}

function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

function readFourCC(view: DataView, offset: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((i) => view.getUint8(offset + i)));
}

function writeFourCC(view: DataView, offset: number, id: string): void {
  for (let i = 0; i < 4; i++) view.setUint8(offset + i, id.charCodeAt(i));
}
