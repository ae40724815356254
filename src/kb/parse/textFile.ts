import { readFile } from 'node:fs/promises';
import { UnreadableFile } from './document.ts';

export async function readTextFile(path: string): Promise<string> {
  const bytes = await readFile(path);
  if (isNoText(bytes)) throw new UnreadableFile('这份文件不是文本，可能改过扩展名');
  return decodeText(bytes);
}

/** Enough to tell. */
const SAMPLE_BYTES = 64 * 1024;

/** Programs, pictures and archives are full of bytes that no letter has, in whatever code. */
function isNoText(bytes: Uint8Array): boolean {
  if (utf16Of(bytes)) return false;
  const sample = bytes.subarray(0, SAMPLE_BYTES);
  // Terminals know the others: a bell, steps back, colours.
  const strange = sample.filter((byte) => byte < 7 || (byte > 13 && byte < 26));
  return strange.length > sample.length / 100;
}

/** Only its byte order mark tells. */
function utf16Of([first, second]: Uint8Array): string | null {
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : null;
}

/** Without its byte order mark. What is no UTF-8 comes from an older program. */
export function decodeText(bytes: Uint8Array): string {
  const utf16 = utf16Of(bytes);
  if (utf16) return new TextDecoder(utf16).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const text = new TextDecoder().decode(bytes);
    return isMostlySound(text) ? text : decodeOlderText(bytes);
  }
}

function decodeOlderText(bytes: Uint8Array): string {
  // In the West an accent or a quotation mark is a single byte between plain letters.
  const signs =
    Buffer.from(bytes)
      .toString('latin1')
      .match(/[\x80-\xff]+/g) ?? [];
  if (signs.filter(({ length }) => length === 1).length > 0.8 * signs.length)
    return new TextDecoder('windows-1252').decode(bytes);
  const simplified = new TextDecoder('gb18030').decode(bytes);
  // Commas from Taiwan and Hong Kong come out as characters without a meaning.
  const isTraditional = simplified.split(/[\ue000-\uf8ff]/).length > simplified.length / 100 + 1;
  return isTraditional ? new TextDecoder('big5').decode(bytes) : simplified;
}

/** One character that was cut in two must not cost all others. */
function isMostlySound(text: string): boolean {
  const broken = text.split('\ufffd').length - 1;
  return text.replace(/[\0-\x7f\ufffd]+/g, '').length > broken;
}
