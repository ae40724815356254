/** The beginning of a text that fits into so many bytes of UTF-8, without half a character at its end. */
export function cutToBytes(text: string, limit: number): string {
  let size = 0;
  let result = '';
  for (const character of text) {
    size += Buffer.byteLength(character);
    if (size > limit) break;
    result += character;
  }
  return result;
}
