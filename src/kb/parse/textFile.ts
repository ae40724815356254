import { readFile } from 'node:fs/promises';

export async function readTextFile(path: string): Promise<string> {
  return decodeText(await readFile(path));
}

/** Without its byte order mark. What is no UTF-8 comes from an older program. */
export function decodeText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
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
