import { describe, expect, it } from 'vitest';
import { base64ToBytes, bytesToBase64, packBinary, unpackBinary } from './binary.ts';

describe('base64', () => {
  it('agrees with the standard form at every length around a chunk and a group of three', () => {
    for (const length of [0, 1, 2, 3, 4, 0xc00 - 1, 0xc00, 0xc00 + 1, 0x1800 + 2]) {
      const bytes = Uint8Array.from({ length }, (_, index) => (index * 151 + 7) & 255);
      const text = Buffer.from(bytes).toString('base64');
      expect(bytesToBase64(bytes)).toBe(text);
      expect(base64ToBytes(text)).toEqual(bytes);
    }
  });

  it.each(['AA-A', 'AAA中', 'A AA'])('refuses %j instead of giving wrong bytes', (text) => {
    expect(() => base64ToBytes(text)).toThrow('Not a base64 text');
  });
});

describe('packing', () => {
  it('sends exactly the bytes that a view covers', () => {
    const buffer = Uint8Array.from({ length: 16 }, (_, index) => index).buffer;
    const packed = packBinary([{ audio: new DataView(buffer, 4, 4) }, 'text', null]);
    expect(packed).toEqual([{ audio: { __binary: 'base64', data: 'BAUGBw==' } }, 'text', null]);
    expect(unpackBinary(packed)).toEqual([{ audio: Uint8Array.of(4, 5, 6, 7) }, 'text', null]);
    expect(packBinary(buffer)).toEqual({ __binary: 'base64', data: 'AAECAwQFBgcICQoLDA0ODw==' });
  });

  it('leaves everything else as it is', () => {
    const value = { at: new Date(0), list: [1, { __binary: 'base64', data: 5 }] };
    expect(packBinary(value)).toBe(value);
    expect(unpackBinary(value)).toBe(value);
  });
});
