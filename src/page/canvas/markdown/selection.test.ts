/*
 * Checks carets, selected text and word picking against real layouts, measured with a fixture font
 * that makes a Chinese character 12.5 wide. The layout shared by the first tests is filled in
 * before they run, while the emoji and double-click cases lay out their own text.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { useSquareFont } from '../text/measurer.fixture.ts';
import { layoutMarkdownDocument } from './document.ts';
import type { Caret, MarkdownLayout } from './model.ts';
import {
  caretAtPoint,
  caretX,
  normalizeSelection,
  selectedLayoutText,
  selectionBounds,
  wordRangeAt,
} from './selection.ts';

let layout: MarkdownLayout;
const caret = (line: number, ch: number): Caret => ({ line, ch });
/**
 * Reads the layout only when a test calls it: the tables of cases are built before beforeAll has
 * run.
 */
const selected = (a: Caret, b: Caret) => selectedLayoutText(layout, normalizeSelection(layout, a, b));

beforeAll(() => {
  // Must come first, since the line breaks depend on the measured widths.
  useSquareFont();
  // Two lines of 8 characters, then a table.
  layout = layoutMarkdownDocument('一二三四五六七八九十\n\n|甲|乙|\n|-|-|\n|丙|丁|', 100);
});

describe('selected text', () => {
  it.each([
    ['forwards', caret(0, 6), caret(1, 1), '七八\n九'],
    ['backwards', caret(1, 1), caret(0, 6), '七八\n九'],
    ['across cells', caret(2, 0), caret(3, 2), '甲\t乙\n丙\t丁'],
    ['beyond the text', caret(3, 1), caret(9, 9), '丁'],
    ['of nothing', caret(0, 3), caret(0, 3), ''],
  ])('%s', (_, a, b, text) => expect(selected(a, b)).toBe(text));

  it('lies between its first and last character', () => {
    const range = normalizeSelection(layout, caret(0, 2), caret(1, 1));
    // The second line starts at x 0 and the first ends at 8 × 12.5 = 100; two lines of 21 make 42.
    expect(selectionBounds(layout, range)).toEqual({ x: 0, y: 0, w: 100, h: 42 });
    expect(selectionBounds(layout, { start: caret(0, 2), end: caret(0, 2) })).toBeNull();
  });
});

describe('a press', () => {
  // The third character spans 25 to 37.5, so its middle at 31.25 parts 30 from 32.
  it.each([
    ['on the left half of a character', 30, 5, caret(0, 2)],
    ['on its right half', 32, 5, caret(0, 3)],
    ['a little beside the text', -5, 25, caret(1, 0)],
    ['above', 30, -5, caret(0, 0)],
    ['below', 30, 500, caret(3, 2)],
    ['far beside it', -10, 5, null],
  ])('%s', (_, x, y, expected) => {
    expect(caretAtPoint(layout, 1000, 500, 1100, 1000 + x, 500 + y)).toEqual(expected);
  });

  it('never falls inside an emoji', () => {
    const emoji = layoutMarkdownDocument('👨‍👩‍👧一', 600);
    // The family emoji is 8 UTF-16 units long, so the only stops are 0, 8 and 9.
    const stops = Array.from({ length: 90 }, (_, x) => caretAtPoint(emoji, 0, 0, 600, x, 5)?.ch);
    expect([...new Set(stops)]).toEqual([0, 8, 9]);
    expect(caretX(emoji.lineBoxes[0]!, 9)).toBe(emoji.lineBoxes[0]!.boxes[0]!.width);
  });
});

// Position 17 is the end of the text and picks the last character.
it.each([
  ['你好，世界 foo_bar2(x)', 2, '你好，世界'],
  ['你好，世界 foo_bar2(x)', 9, 'foo_bar2'],
  ['你好，世界 foo_bar2(x)', 14, '('],
  ['你好，世界 foo_bar2(x)', 17, ')'],
  ['看👨‍👩‍👧吧', 4, '👨‍👩‍👧'],
])('a double click in %j at %d selects %j', (text, ch, word) => {
  const line = layoutMarkdownDocument(text, 600);
  expect(selectedLayoutText(line, wordRangeAt(line, caret(0, ch)))).toBe(word);
});
