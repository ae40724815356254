/** How long a text is for a model, without asking one: a Chinese character is a token, four other characters are one. */
export function estimateTokens(text: string): number {
  let cjk = 0;
  let other = 0;
  for (const character of text) {
    if (isCjkCodePoint(character.codePointAt(0)!)) cjk++;
    else other++;
  }
  return cjk + Math.ceil(other / 4);
}

function isCjkCodePoint(code: number): boolean {
  return (
    (code >= 0x4e00 && code <= 0x9fff) ||
    (code >= 0x3000 && code <= 0x30ff) ||
    (code >= 0x3400 && code <= 0x4dbf) ||
    (code >= 0xf900 && code <= 0xfaff) ||
    (code >= 0xff00 && code <= 0xffef) ||
    (code >= 0x20000 && code <= 0x323af)
  );
}

const SMALLEST_CUT = 50;

/** For text without any better place: a piece ends as soon as it has reached the limit. */
export function hardCutByTokens(text: string, limit: number): string[] {
  const size = Math.max(limit, SMALLEST_CUT);
  const pieces: string[] = [];
  let start = 0;
  let end = 0;
  let cjk = 0;
  let other = 0;
  for (const character of text) {
    end += character.length;
    if (isCjkCodePoint(character.codePointAt(0)!)) cjk++;
    else other++;
    if (cjk + Math.ceil(other / 4) < size) continue;
    pieces.push(text.slice(start, end));
    start = end;
    cjk = 0;
    other = 0;
  }
  pieces.push(text.slice(start));
  return pieces.map((piece) => piece.trim()).filter(Boolean);
}
