/**
 * Text widths without asking the browser each time: a table for each font holds every word that was measured before.
 * Marks that stand side by side are measured together, since fonts set them closer ("。）").
 */

type TextMeasurer = (text: string, font: string) => number;

export interface FontWidths {
  font: string;
  /** Of every Chinese character: they are as wide as high in all fonts, and the browser is slow to look each one up. */
  ideograph: number;
  blank: number;
  /** Of the words of one character, mostly marks, by its code. */
  characters: Map<number, number>;
  words: Map<string, number>;
}

export const BLANK = 0x20;
/** Enough for the words of a large map; then the table starts afresh. */
const MAX_WORDS = 20_000;
/** The browser takes seconds for a hundred thousand marks without a blank. */
const LONGEST_WORD = 300;

let context: CanvasRenderingContext2D | null = null;
let contextFont = '';
let measure: TextMeasurer = measureOnCanvas;
let tables = new Map<string, FontWidths>();

/** Replaces the browser's measuring, for tests. */
export function setTextMeasurer(measurer: TextMeasurer): void {
  measure = measurer;
  tables = new Map();
}

function measureOnCanvas(text: string, font: string): number {
  context ??= document.createElement('canvas').getContext('2d')!;
  // Setting a font costs more than measuring a word, and the context gives it back rewritten.
  if (contextFont !== font) context.font = contextFont = font;
  return context.measureText(text).width;
}

export function measureTextWidth(text: string, font: string): number {
  const widths = fontWidths(font);
  let width = 0;
  let wordStart = 0;
  for (let i = 0; i < text.length; i++) {
    const single = singleWidth(text.charCodeAt(i), widths);
    if (single === 0) continue;
    width += wordWidth(text, wordStart, i, widths) + single;
    wordStart = i + 1;
  }
  return width + wordWidth(text, wordStart, text.length, widths);
}

export function fontWidths(font: string): FontWidths {
  let widths = tables.get(font);
  if (!widths) {
    const [ideograph, blank] = [measure('国', font), measure(' ', font)];
    widths = { font, ideograph, blank, characters: new Map(), words: new Map() };
    tables.set(font, widths);
  }
  return widths;
}

/** The width of a character that stands for itself, 0 for one that is part of a word. */
export function singleWidth(code: number, widths: FontWidths): number {
  if (isIdeograph(code)) return widths.ideograph;
  return code === BLANK ? widths.blank : 0;
}

function isIdeograph(code: number): boolean {
  return (code >= 0x4e00 && code <= 0x9fff) || (code >= 0x3400 && code <= 0x4dbf);
}

/** Of the word that lies between two places of a text. */
export function wordWidth(text: string, start: number, end: number, widths: FontWidths): number {
  if (end - start === 1) return characterWidth(text.charCodeAt(start), widths);
  let width = 0;
  for (let from = start; from < end; from += LONGEST_WORD) {
    width += widthOf(text.slice(from, Math.min(end, from + LONGEST_WORD)), widths);
  }
  return width;
}

function characterWidth(code: number, { font, characters }: FontWidths): number {
  let width = characters.get(code);
  if (width === undefined) {
    width = measure(String.fromCharCode(code), font);
    characters.set(code, width);
  }
  return width;
}

function widthOf(word: string, { font, words }: FontWidths): number {
  const known = words.get(word);
  if (known !== undefined) return known;
  if (words.size >= MAX_WORDS) words.clear();
  const width = measure(word, font);
  words.set(word, width);
  return width;
}
