/** Pieces of text on a PDF page, which knows only where each of them stands. */

/** As the library gives it. */
export interface PdfText {
  str: string;
  /** The last two numbers are its place on the page, from the lower left corner. */
  transform: number[];
  width: number;
  height: number;
  hasEOL: boolean;
  fontName: string;
}

/** Pieces of one line, from left to right. */
export type Row = readonly PdfText[];

export interface Measures {
  left: number;
  right: number;
  /** How high most of its letters stand on the page. */
  base: number;
  /** Of most of its letters. */
  size: number;
}

export const leftOf = ({ transform }: PdfText) => transform[4]!;
export const rightOf = (piece: PdfText) => leftOf(piece) + piece.width;
export const baseOf = ({ transform }: PdfText) => transform[5]!;
export const isWord = ({ str }: PdfText) => str.trim() !== '';

/** Bold letters can be plain ones that are printed again, hardly moved. Some come in one piece with those beside them. */
export function withoutCopies(pieces: Row): Row {
  return pieces.flatMap((piece, at) => {
    const next = pieces[at + 1];
    if (!next || !isWord(piece) || !isWord(next)) return [piece];
    const isNear = (placeOf: (piece: PdfText) => number) =>
      Math.abs(placeOf(next) - placeOf(piece)) < 0.1 * piece.height;
    if (!isNear(baseOf)) return [piece];
    if (isNear(leftOf) && next.str.startsWith(piece.str)) return [];
    if (!isNear(rightOf) || !piece.str.endsWith(next.str)) return [piece];
    return [{ ...piece, str: piece.str.slice(0, -next.str.length), width: leftOf(next) - leftOf(piece) }];
  });
}

/** Of a row that holds a word. */
export function measure(row: Row): Measures {
  const words = row.filter(isWord);
  const size = commonest(words, ({ height }) => height);
  const base = commonest(
    words.filter(({ height }) => height === size),
    baseOf,
  );
  return { left: leftOf(words[0]!), right: rightOf(words.at(-1)!), base, size };
}

/** What holds for the longest part of a text. */
function commonest(words: Row, measured: (word: PdfText) => number): number {
  const widths = new Map<number, number>();
  for (const word of words) widths.set(measured(word), (widths.get(measured(word)) ?? 0) + word.width);
  return [...widths].reduce((longest, each) => (each[1] > longest[1] ? each : longest))[0];
}

/** An index, an exponent or a limit, beside letters of the size given. */
export function isSmall(piece: PdfText, size: number): boolean {
  return piece.height < 0.85 * size;
}

/** Signs that take limits. They are drawn at any height. */
const OPERATOR = '[∑∏∐∫∬∮⋃⋂⨁⨂]';
const IS_OPERATOR = new RegExp(`^\\s*${OPERATOR}\\s*$`);
const ENDS_WITH_OPERATOR = new RegExp(`${OPERATOR}\\s*$`);

export const isOperator = ({ str }: PdfText) => IS_OPERATOR.test(str);
export const endsWithOperator = ({ str }: PdfText) => ENDS_WITH_OPERATOR.test(str);
