import { expect, test } from 'vitest';
import { buildWav, fixWavSizes, isWavHeaderConsistent, joinWavs, parseWav } from './wav.ts';

const MONO = { sampleRate: 24_000, channels: 1, bitsPerSample: 16 };
const pcm = (length: number, first = 1) => Uint8Array.from({ length }, (_, i) => first + i);
const wav = buildWav(pcm(6), MONO);

/** The sizes in a 44-byte header. */
const sizes = (bytes: Uint8Array) => {
  const buffer = Buffer.from(bytes);
  return [buffer.readUInt32LE(4), buffer.readUInt32LE(40)];
};

function withSizes(riff: number, data: number, bytes: Uint8Array = wav): Buffer {
  const copy = Buffer.from(bytes);
  copy.writeUInt32LE(riff, 4);
  copy.writeUInt32LE(data, 40);
  return copy;
}

test('the sound is found behind other chunks, also behind one of odd size with its pad byte', () => {
  const list = Buffer.from('LIST\x03\0\0\0abc\0', 'latin1');
  const listed = Buffer.concat([wav.subarray(0, 36), list, wav.subarray(36)]);
  expect(parseWav(listed)).toEqual({ pcm: pcm(6), format: MONO });
  // As a part of a larger buffer too.
  expect(parseWav(Buffer.concat([Buffer.alloc(5), listed]).subarray(5))?.pcm).toEqual(pcm(6));
});

test.each([
  ['nothing', new Uint8Array()],
  ['half a header', wav.subarray(0, 30)],
  ['another file', Buffer.from('ID3 and so on, long enough to be a header of 44 bytes')],
  ['sound before its format', Buffer.concat([wav.subarray(0, 12), wav.subarray(36)])],
])('%s can not be joined', (_, bytes) => {
  expect(parseWav(bytes)).toBeNull();
  expect(() => joinWavs([wav, bytes])).toThrow('语音合成返回的音频不是 wav，接不成一段');
});

test.each([
  ['the largest number', 0xffffffff, 0xffffffff],
  ['zero', 0, 0],
  ['the right ones', 42, 6],
])('a header whose sizes say %s gets those of the sound that came', (_, riff, data) => {
  const streamed = withSizes(riff, data);
  expect(parseWav(streamed)?.pcm).toEqual(pcm(6));
  expect(isWavHeaderConsistent(streamed, streamed.length)).toBe(riff === 42);
  const before = Buffer.from(streamed);
  expect(fixWavSizes(streamed)).toEqual(new Uint8Array(wav));
  expect(streamed).toEqual(before);
});

test('what follows the sound is cut off', () => {
  const tailed = withSizes(999, 6, Buffer.concat([wav, Buffer.from('tail')]));
  expect(fixWavSizes(tailed)).toEqual(new Uint8Array(wav));
});

test('joined pieces are one file in the first format', () => {
  const other = buildWav(pcm(4, 100), { ...MONO, sampleRate: 8000 });
  const joined = joinWavs([wav, withSizes(0, 0, other)]);
  expect(sizes(joined)).toEqual([46, 10]);
  expect(parseWav(joined)).toEqual({ pcm: Uint8Array.of(...pcm(6), ...pcm(4, 100)), format: MONO });
});

test('a header is only trusted when its first bytes show the sound', () => {
  expect(isWavHeaderConsistent(wav.subarray(0, 43), 43)).toBe(false);
  const late = Buffer.concat([
    wav.subarray(0, 36),
    Buffer.from('LIST\0\x01\0\0', 'latin1'),
    Buffer.alloc(256),
  ]);
  expect(isWavHeaderConsistent(late.subarray(0, 256), 400)).toBe(false);
});
