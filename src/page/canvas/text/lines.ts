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
}

/** A line as wide as the text must not break because the widths were added in another order. */
const ROUNDING = 0.01;

/** Makes every run of blanks and line feeds one blank. */
export function prepareCardText(text: string, font: string): PreparedText {
  const collapsed = /[\t\n\f\r]|^ | $| {2}/.test(text) ? text.replace(/[ \t\n\f\r]+/g, ' ').trim() : text;
  return { text: collapsed, font };
}

export function layoutTextLines(prepared: PreparedText, maxWidth: number, lineHeight: number): TextLines {
  const { text, font } = prepared;
  const breakText = isPlainText(text) ? breakPlainText : breakAnyText;
  const lines = breakText(text, font, maxWidth + ROUNDING);
  return { lineCount: lines.length, height: lines.length * lineHeight, lines };
}

const LAST_ASCII = 0x7e;

function breakPlainText(text: string, font: string, maxWidth: number): TextLine[] {
  const widths = fontWidths(font);
  const lines: TextLine[] = [];
  let start = 0;
  while (start < text.length) {
    const line = firstLine(text, start, widths, maxWidth);
    lines.push(line);
    start += line.text.length;
    if (text.charCodeAt(start) === BLANK) start++;
  }
  return lines;
}

/** More characters than fit on any line. */
const LONG_WORD = 300;

/** Up to the last place to break before the text outgrows the line, else to where its one long word does. */
function firstLine(text: string, start: number, widths: FontWidths, maxWidth: number): TextLine {
  let end = start;
  let width = 0;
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
    const next = isLong ? Number.POSITIVE_INFINITY : settled + wordWidth(text, wordStart, i + 1, widths);
    if (next > maxWidth) {
      return end > start
        ? { text: text.slice(start, end), width }
        : longWord(text, start, widths.font, maxWidth);
    }
    end = i + 1;
    width = next;
  }
  return { text: text.slice(start, end), width };
}

/** Behind the last character there is always a break. */
function canBreakBetween(before: number, after: number): boolean {
  if (Number.isNaN(after)) return true;
  if (belongTogether(before, after)) return false;
  // Latin words and numbers stay whole with the marks inside them: "3.14", "f(x)".
  return after === BLANK || before > LAST_ASCII || after > LAST_ASCII;
}

/** As much of a word as fits on a line, and at least one character. */
function longWord(text: string, start: number, font: string, maxWidth: number): TextLine {
  let end = start;
  let width = 0;
  let next = measureTextWidth(text.charAt(end), font);
  do {
    width += next;
    next = measureTextWidth(text.charAt(++end), font);
  } while (end < text.length && width + next <= maxWidth);
  return { text: text.slice(start, end), width };
}

function breakAnyText(text: string, font: string, maxWidth: number): TextLine[] {
  const whole = { text, width: measureTextWidth(text, font) };
  if (whole.width <= maxWidth) return [whole];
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
  if (line) lines.push(line);
  return lines.map((each) => ({ text: each, width: measureTextWidth(each, font) }));
}
