/** Selecting text on an open card: carets, what lies between them, and where that is. */
import type { Rect } from '../geometry.ts';
import { splitGraphemes } from '../text/graphemes.ts';
import { measureTextWidth } from '../text/width.ts';
import type { Caret, CaretRange, LineBox, MarkdownLayout } from './model.ts';

/** A press this far beside the text still sets the caret in it. */
const MD_CARET_SLOP = 8;
/** Texts with a wider gap between them are cells of a table. */
const MD_TAB_GAP = 4;

export function caretsEqual(a: Caret, b: Caret): boolean {
  return a.line === b.line && a.ch === b.ch;
}

function compareCarets(a: Caret, b: Caret): number {
  return a.line - b.line || a.ch - b.ch;
}

/** Two carets as the user made them, brought inside the text and in order. */
export function normalizeSelection(layout: MarkdownLayout, a: Caret, b: Caret): CaretRange {
  const [start, end] = [clampCaret(layout, a), clampCaret(layout, b)].sort(compareCarets);
  return { start: start!, end: end! };
}

function clampCaret({ lineBoxes }: MarkdownLayout, caret: Caret): Caret {
  const line = clampIndex(caret.line, lineBoxes.length - 1);
  return { line, ch: clampIndex(caret.ch, lineBoxes[line]?.text.length ?? 0) };
}

function clampIndex(index: number, last: number): number {
  return Math.max(0, Math.min(index, last));
}

/** The part of a line that a range covers, or null when it covers nothing there. */
export function selectedPart(
  { text, boxes }: LineBox,
  line: number,
  { start, end }: CaretRange,
): { from: number; to: number } | null {
  if (line < start.line || line > end.line || boxes.length === 0) return null;
  const from = line === start.line ? start.ch : 0;
  const to = line === end.line ? end.ch : text.length;
  return from < to ? { from, to } : null;
}

export function caretX({ boxes }: LineBox, ch: number): number {
  let count = 0;
  for (const box of boxes) {
    if (ch <= count) return box.x;
    if (ch < count + box.text.length) {
      // Measured as one text: punctuation side by side is set closer than alone.
      return box.x + measureTextWidth(box.text.slice(0, ch - count), box.font);
    }
    count += box.text.length;
  }
  const last = boxes.at(-1);
  return last ? last.x + last.width : 0;
}

/** The nearest place between two characters; a gap between texts belongs to the one before it. */
function caretIndexAtX({ boxes, text }: LineBox, x: number): number {
  let count = 0;
  for (const box of boxes) {
    if (x < box.x) return count;
    if (x < box.x + box.width) return count + indexInBox(box.text, box.font, x - box.x);
    count += box.text.length;
  }
  return text.length;
}

function indexInBox(text: string, font: string, x: number): number {
  let index = 0;
  let left = 0;
  for (const char of splitGraphemes(text)) {
    const right = measureTextWidth(text.slice(0, index + char.length), font);
    if (x < (left + right) / 2) return index;
    index += char.length;
    left = right;
  }
  return index;
}

/** For a layout drawn between `left` and `right` from `top` down; null too far beside it. */
export function caretAtPoint(
  layout: MarkdownLayout,
  left: number,
  top: number,
  right: number,
  x: number,
  y: number,
): Caret | null {
  const { lineBoxes } = layout;
  const last = lineBoxes.at(-1);
  if (!last || x < left - MD_CARET_SLOP || x > right + MD_CARET_SLOP) return null;
  const inner = y - top;
  if (inner < lineBoxes[0]!.y) return { line: 0, ch: 0 };
  if (inner >= last.y + last.height) return { line: lineBoxes.length - 1, ch: last.text.length };
  const line = lineBoxes.findLastIndex((box) => box.y <= inner);
  return { line, ch: caretIndexAtX(lineBoxes[line]!, x - left) };
}

/** Cells of a table come out with a tab between them. */
function lineSelectedText({ boxes }: LineBox, from: number, to: number): string {
  let selected = '';
  let right = Number.POSITIVE_INFINITY;
  let count = 0;
  for (const box of boxes) {
    const part = box.text.slice(Math.max(0, from - count), Math.max(0, to - count));
    count += box.text.length;
    if (!part) continue;
    selected += box.x - right > MD_TAB_GAP ? `\t${part}` : part;
    right = box.x + box.width;
  }
  return selected;
}

export function selectedLayoutText(layout: MarkdownLayout, range: CaretRange): string {
  return selectedLines(layout, range)
    .map(({ box, from, to }) => lineSelectedText(box, from, to))
    .join('\n');
}

export function selectionBounds(layout: MarkdownLayout, range: CaretRange): Rect | null {
  const lines = selectedLines(layout, range);
  if (lines.length === 0) return null;
  const x = Math.min(...lines.map(({ box, from }) => caretX(box, from)));
  const right = Math.max(...lines.map(({ box, to }) => caretX(box, to)));
  const y = lines[0]!.box.y;
  const last = lines.at(-1)!.box;
  return right > x ? { x, y, w: right - x, h: last.y + last.height - y } : null;
}

function selectedLines({ lineBoxes }: MarkdownLayout, range: CaretRange) {
  return lineBoxes.slice(range.start.line, range.end.line + 1).flatMap((box, index) => {
    const part = selectedPart(box, range.start.line + index, range);
    return part ? [{ box, ...part }] : [];
  });
}

/** What a double click selects: a Latin word, a run of Chinese text, or one other character. */
export function wordRangeAt({ lineBoxes }: MarkdownLayout, caret: Caret): CaretRange {
  const text = lineBoxes[caret.line]?.text;
  if (!text) return { start: caret, end: caret };
  const chars = splitGraphemes(text);
  let index = 0;
  let ch = 0;
  while (index < chars.length - 1 && ch + chars[index]!.length <= caret.ch) ch += chars[index++]!.length;

  let start = ch;
  let end = ch + chars[index]!.length;
  const kind = charClass(chars[index]!);
  if (kind !== 'other') {
    for (let i = index - 1; i >= 0 && charClass(chars[i]!) === kind; i--) start -= chars[i]!.length;
    for (let i = index + 1; i < chars.length && charClass(chars[i]!) === kind; i++) end += chars[i]!.length;
  }
  return { start: { line: caret.line, ch: start }, end: { line: caret.line, ch: end } };
}

function charClass(char: string): 'word' | 'cjk' | 'other' {
  if (/^\w$/.test(char)) return 'word';
  return /^[\u3000-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uff00-\uffef]/.test(char) ? 'cjk' : 'other';
}
