import { readFile } from 'node:fs/promises';

export async function readTextFile(path: string): Promise<string> {
  return decodeText(await readFile(path));
}

/** Without its byte order mark. What is no UTF-8 is taken for the encoding of older Chinese files. */
export function decodeText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const text = new TextDecoder().decode(bytes);
    return isMostlySound(text) ? text : new TextDecoder('gb18030').decode(bytes);
  }
}

/** One character that was cut in two must not cost all others. */
function isMostlySound(text: string): boolean {
  const broken = text.split('\ufffd').length - 1;
  return text.replace(/[\0-\x7f\ufffd]+/g, '').length > broken;
}
