/**
 * Breaks the titles and summaries of cards into lines. Chinese text with Latin words and numbers is broken here, ten
 * times faster than by the library, which a map of thousands of cards needs; every other text goes to the library.
 */
import { layoutWithLines, prepareWithSegments } from '@chenglou/pretext';
import { BLANK, type FontWidths, fontWidths, measureTextWidth, singleWidth, wordWidth } from './width.ts';

export interface TextLine {
  text: string;
  width: number;
}

interface TextLines {
  lineCount: number;
  height: number;
  lines: TextLine[];
}

interface PreparedText {
  text: string;
  font: string;
  /** The width in one line. */
  width: number;
}

/** A line as wide as the text must not break because the widths were added in another order. */
const ROUNDING = 0.01;

/** Makes every run of blanks and line feeds one blank. */
export function prepareCardText(text: string, font: string): PreparedText {
  const collapsed = /[\t\n\f\r]|^ | $| {2}/.test(text) ? text.replace(/[ \t\n\f\r]+/g, ' ').trim() : text;
  return { text: collapsed, font, width: measureTextWidth(collapsed, font) };
}

export function layoutTextLines(prepared: PreparedText, maxWidth: number, lineHeight: number): TextLines {
  const lines = linesOf(prepared, maxWidth + ROUNDING);
  return { lineCount: lines.length, height: lines.length * lineHeight, lines };
}

function linesOf({ text, font, width }: PreparedText, maxWidth: number): TextLine[] {
  if (!text) return [];
  if (width <= maxWidth) return [{ text, width }];
  if (isPlainText(text)) return breakPlainText(text, font, maxWidth);
  return layoutWithLines(prepareWithSegments(text, font), maxWidth, 1).lines.map((line) => ({
    text: line.text,
    width: line.width,
  }));
}

/** No line begins with a closer, and none ends with an opener. */
const CLOSERS = '，。！？；：、）】」』”’…》〉〕〗］｝％,.;:!?)]}%';
const OPENERS = '（【「『“‘《〈〔〖［｛([{';
const LAST_ASCII = 0x7e;

const PLAIN = 1;
const CLOSER = 2;
const OPENER = 3;

/** By character code, 0 for what only the library can break: a map has millions of characters to look at. */
const kinds = new Uint8Array(0x10000);
kinds.fill(PLAIN, 0x3400, 0x4dc0);
kinds.fill(PLAIN, 0x4e00, 0xa000);
for (const [chars, kind] of [
  [' ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789', PLAIN],
  [CLOSERS, CLOSER],
  [OPENERS, OPENER],
] as const) {
  for (const char of chars) kinds[char.charCodeAt(0)] = kind;
}

function isPlainText(text: string): boolean {
  for (let i = 0; i < text.length; i++) {
    if (kinds[text.charCodeAt(i)] === 0) return false;
  }
  return true;
}

function breakPlainText(text: string, font: string, maxWidth: number): TextLine[] {
  const widths = fontWidths(font);
  const lines: TextLine[] = [];
  let start = 0;
  while (start < text.length) {
    const end = lineEnd(text, start, widths, maxWidth);
    const line = text.slice(start, end);
    lines.push({ text: line, width: measureTextWidth(line, font) });
    start = text.charCodeAt(end) === BLANK ? end + 1 : end;
  }
  return lines;
}

/** The last place to break before the text outgrows the line, else where its one long word does. */
function lineEnd(text: string, start: number, widths: FontWidths, maxWidth: number): number {
  let end = start;
  // What lies before the word that ends at `i`.
  let settled = 0;
  let wordStart = start;
  for (let i = start; i < text.length; i++) {
    const code = text.charCodeAt(i);
    const single = singleWidth(code, widths);
    if (single > 0) {
      settled += wordWidth(text, wordStart, i, widths) + single;
      wordStart = i + 1;
    }
    if (code === BLANK || !canBreakBetween(code, text.charCodeAt(i + 1))) continue;
    if (settled + wordWidth(text, wordStart, i + 1, widths) > maxWidth) {
      return end > start ? end : longWordEnd(text, start, widths.font, maxWidth);
    }
    end = i + 1;
  }
  return end;
}

/** Whether two characters, given by their codes, belong on one line. */
export function belongTogether(before: number, after: number): boolean {
  return kinds[after] === CLOSER || kinds[before] === OPENER;
}

/** Behind the last character there is always a break. */
function canBreakBetween(before: number, after: number): boolean {
  if (Number.isNaN(after)) return true;
  if (belongTogether(before, after)) return false;
  // Latin words and numbers stay whole with the marks inside them: "3.14", "f(x)".
  return after === BLANK || before > LAST_ASCII || after > LAST_ASCII;
}

function longWordEnd(text: string, start: number, font: string, maxWidth: number): number {
  let end = start + 1;
  while (measureTextWidth(text.slice(start, end + 1), font) <= maxWidth) end++;
  return end;
}
