/**
 * Breaks the titles and summaries of cards into lines. Plain text is broken character by character, ten times faster
 * than by the words that the browser finds, which a map of thousands of cards needs.
 */
import { splitGraphemes } from './graphemes.ts';
import { belongTogether, isPlainText } from './marks.ts';
import { inseparableParts } from './parts.ts';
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
  const lines = isPlainText(text) ? breakPlainText(text, font, maxWidth) : breakAnyText(text, font, maxWidth);
  return lines.map((line) => ({ text: line, width: measureTextWidth(line, font) }));
}

const LAST_ASCII = 0x7e;

function breakPlainText(text: string, font: string, maxWidth: number): string[] {
  const widths = fontWidths(font);
  const lines: string[] = [];
  let start = 0;
  while (start < text.length) {
    const end = lineEnd(text, start, widths, maxWidth);
    lines.push(text.slice(start, end));
    start = text.charCodeAt(end) === BLANK ? end + 1 : end;
  }
  return lines;
}

/** More characters than fit on any line. */
const LONG_WORD = 300;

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
    const isLong = i - end > LONG_WORD;
    if (!isLong && (code === BLANK || !canBreakBetween(code, text.charCodeAt(i + 1)))) continue;
    if (isLong || settled + wordWidth(text, wordStart, i + 1, widths) > maxWidth) {
      return end > start ? end : longWordEnd(text, start, widths.font, maxWidth);
    }
    end = i + 1;
  }
  return end;
}

/** Behind the last character there is always a break. */
function canBreakBetween(before: number, after: number): boolean {
  if (Number.isNaN(after)) return true;
  if (belongTogether(before, after)) return false;
  // Latin words and numbers stay whole with the marks inside them: "3.14", "f(x)".
  return after === BLANK || before > LAST_ASCII || after > LAST_ASCII;
}

function longWordEnd(text: string, start: number, font: string, maxWidth: number): number {
  let end = start;
  let width = 0;
  do width += measureTextWidth(text.charAt(end++), font);
  while (width + measureTextWidth(text.charAt(end), font) <= maxWidth && end < text.length);
  return end;
}

function breakAnyText(text: string, font: string, maxWidth: number): string[] {
  const lines: string[] = [];
  let line = '';
  const fits = (piece: string) => measureTextWidth(piece.trimEnd(), font) <= maxWidth;
  for (const part of inseparableParts(text)) {
    // A part that is longer than a line is cut between any two characters.
    for (const piece of fits(part) ? [part] : splitGraphemes(part)) {
      if (line && !fits(line + piece)) {
        lines.push(line.trimEnd());
        line = '';
      }
      line += piece;
    }
  }
  return line ? [...lines, line] : lines;
}
