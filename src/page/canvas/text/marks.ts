/** Marks and the text to which they belong: no line begins with a closer, and none ends with an opener. */
const CLOSERS = '，。！？；：、）】」』”’…》〉〕〗］｝％,.;:!?)]}%';
const OPENERS = '（【「『“‘《〈〔〖［｛([{';

const PLAIN = 1;
const CLOSER = 2;
const OPENER = 3;

/** By character code, 0 for the rare ones: a map has millions of characters to look at. */
const kinds = new Uint8Array(0x10000);
kinds.fill(PLAIN, 0x3400, 0x4dc0);
kinds.fill(PLAIN, 0x4e00, 0xa000);
for (const [chars, kind] of [
  [' ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+=*&#@_|~^$`<>"\'', PLAIN],
  [CLOSERS, CLOSER],
  [OPENERS, OPENER],
] as const) {
  for (const char of chars) kinds[char.charCodeAt(0)] = kind;
}

/** Whether a text holds nothing but Chinese, Latin words and numbers, and common marks. */
export function isPlainText(text: string): boolean {
  for (let i = 0; i < text.length; i++) {
    if (kinds[text.charCodeAt(i)] === 0) return false;
  }
  return true;
}

/** Whether two characters, given by their codes, belong on one line. */
export function belongTogether(before: number, after: number): boolean {
  return kinds[after] === CLOSER || kinds[before] === OPENER;
}

/** A text cut into the closers with which it begins, the openers with which it ends, and what lies between. */
export function outerMarks(text: string): [closers: string, inner: string, openers: string] {
  let start = 0;
  let end = text.length;
  while (kinds[text.charCodeAt(start)] === CLOSER) start++;
  while (end > start && kinds[text.charCodeAt(end - 1)] === OPENER) end--;
  return [text.slice(0, start), text.slice(start, end), text.slice(end)];
}
