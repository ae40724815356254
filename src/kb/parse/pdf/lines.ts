import { markOf } from '../listItems.ts';
import { lowerBrackets } from './brackets.ts';
import { plainCharacters } from './characters.ts';
import { FixedFonts, type ProgramLine, readProgramLine } from './fonts.ts';
import { rowText } from './formulas.ts';
import { joinFractions } from './fractions.ts';
import { fillHoles } from './holes.ts';
import {
  baseOf,
  endsWithOperator,
  isOperator,
  isSmall,
  isWord,
  leftOf,
  type Measures,
  measure,
  type PdfText,
  type Row,
  rightOf,
  withoutCopies,
} from './rows.ts';

export interface Line extends Measures {
  text: string;
  /** The widest blank in it, times the size of its letters. */
  gap: number;
  program: ProgramLine | null;
  /** Where its words begin, behind the mark of an item. */
  textLeft: number;
}

/** Wider than any blank in a text: of a table's row, a formula with its number, or a title with that of its page. */
export const WIDE_GAP = 3;

/** Also of one that leads to what stands below it. */
export const SENTENCE_END = /[。！？.!?:：][”"’')）]?$/;

/** From each line down to the next; less than nothing to the top of another column. */
export function stepsOf(lines: readonly Line[]): number[] {
  return lines.slice(1).map(({ base }, at) => lines[at]!.base - base);
}

/** The lines of a page in reading order. */
export function linesOf(pieces: readonly PdfText[], fonts = new FixedFonts()): Line[] {
  fonts.read(pieces);
  return inPageOrder(
    joinLimits(rowsOf(lowerBrackets(joinFractions(fillHoles(withoutCopies(pieces)))))).map((row) =>
      toLine(row, fonts),
    ),
  );
}

function toLine(row: Row, fonts: FixedFonts): Line {
  const measures = measure(row);
  const blanks = row.flatMap((piece) => (isWord(piece) ? [] : piece.width / measures.size));
  const gap = blanks.reduce((widest, blank) => Math.max(widest, blank), 0);
  const ordered = inReadingOrder(row);
  const text = plainCharacters(rowText(ordered)).trim();
  const [first, second] = ordered.filter(isWord) as [PdfText, PdfText?];
  const isMark = markOf(first.str.trim()) === first.str.trim();
  const textLeft = isMark && second ? leftOf(second) : measures.left;
  return { ...measures, gap, text, textLeft, program: readProgramLine(ordered, fonts) };
}

/** Browsers print boxes such as code after the text around them. Only columns stand side by side. */
function inPageOrder(lines: Line[]): Line[] {
  const sorted = lines.toSorted((a, b) => b.base - a.base);
  const isNear = (line: Line, at: number, most: number) =>
    at > 0 && sorted[at - 1]!.base - line.base < most * line.size;
  // The lines of one column can stand halfway between those of the other.
  const halfway = sorted.filter((line, at) => isNear(line, at, 0.9) && isBeside(sorted[at - 1]!, line));
  const hasColumns = halfway.length > lines.length / 2 || sorted.some((line, at) => isNear(line, at, 0.5));
  return hasColumns ? lines : sorted;
}

function isBeside(line: Line, other: Line): boolean {
  return line.right < other.left || other.right < line.left;
}

/** Some programs write first what they set in another font. */
function inReadingOrder(row: Row): Row {
  const words = row.filter(isWord);
  const isOrdered = words.every((word, at) => {
    const last = words[at - 1];
    return !last || baseOf(last) !== baseOf(word) || leftOf(last) <= leftOf(word) + 1;
  });
  if (isOrdered) return row;
  const sorted = words.toSorted((a, b) => leftOf(a) - leftOf(b));
  return sorted.flatMap((word, at) => {
    const gap = at === 0 ? 0 : leftOf(word) - rightOf(sorted[at - 1]!);
    return gap > NARROWEST_BLANK * word.height ? [{ ...word, str: ' ', width: gap }, word] : word;
  });
}

const NARROWEST_BLANK = 0.15;

function rowsOf(pieces: readonly PdfText[]): Row[] {
  const rows: PdfText[][] = [];
  for (const piece of pieces) {
    const row = rows.at(-1);
    const isNext = row && (row.at(-1)!.hasEOL ? !goesOnBeside(row, piece) : isBehindLimits(row, piece));
    if (!row || isNext) rows.push([piece]);
    else row.push(piece);
  }
  return rows.filter((row) => row.some(isWord));
}

/** Enough to know how high a line stands. */
const LAST_PIECES = 20;

/** The library ends a line at each larger step down, as from an exponent to the index below it. */
function goesOnBeside(row: Row, piece: PdfText): boolean {
  const last = row.slice(-LAST_PIECES);
  if (!last.some(isWord)) return false;
  const { left, right, base, size } = measure(last);
  const isNear = Math.abs(baseOf(piece) - base) < 0.75 * size;
  return isNear && leftOf(piece) > left && leftOf(piece) < right + 3 * size;
}

/** Browsers print the lower limits of a sum together with what it is about. */
function isBehindLimits(row: Row, piece: PdfText): boolean {
  const { height } = piece;
  const isLimit = (word: PdfText) => isSmall(word, height) && baseOf(piece) - baseOf(word) > 0.6 * height;
  return row.some(isWord) && row.every((each) => !isWord(each) || isLimit(each));
}

/** Over and under a sum or an integral stand its limits. They come as lines between the two halves of its own line. */
function joinLimits(rows: readonly Row[]): Row[] {
  const joined: Row[] = [];
  for (let at = 0; at < rows.length; at++) {
    let row = rows[at]!;
    for (let end = findOtherHalf(rows, row, at + 1); end > 0; end = findOtherHalf(rows, row, at + 1)) {
      const limits = rows
        .slice(at + 1, end)
        .flat()
        .filter(isWord);
      row = [...row, ...inFormulaOrder(limits), ...rows[end]!];
      at = end;
    }
    joined.push(row);
  }
  return joined;
}

/** Each operator, then what stands below it, then what stands above: all of that can be wider than the operator. */
function inFormulaOrder(limits: readonly PdfText[]): PdfText[] {
  const sorted = limits.toSorted((a, b) => leftOf(a) - leftOf(b));
  const operators = sorted.filter(isOperator);
  if (operators.length === 0) return sorted;
  const middleOf = (piece: PdfText) => (leftOf(piece) + rightOf(piece)) / 2;
  const distance = (piece: PdfText, operator: PdfText) => Math.abs(middleOf(piece) - middleOf(operator));
  const ownerOf = (piece: PdfText) =>
    operators.reduce((near, each) => (distance(piece, each) < distance(piece, near) ? each : near));
  return operators.flatMap((operator) => {
    const own = sorted.filter((piece) => piece !== operator && ownerOf(piece) === operator);
    const bases = own.map(baseOf);
    const middle = (Math.min(...bases) + Math.max(...bases)) / 2;
    const isHigh = (piece: PdfText) => baseOf(piece) > middle;
    return [operator, ...own.filter((piece) => !isHigh(piece)), ...own.filter(isHigh)];
  });
}

const MOST_LIMITS = 4;

/** Where a line goes on, with nothing but operators and small letters before that; else 0. */
function findOtherHalf(rows: readonly Row[], row: Row, from: number): number {
  const { right, base, size } = measure(row);
  const end = endsWithOperator(row.findLast(isWord)!) ? right - 2 * size : right - 1;
  const isLimit = (piece: PdfText) => leftOf(piece) >= end && (isSmall(piece, size) || isOperator(piece));
  for (let at = from; at < Math.min(rows.length, from + MOST_LIMITS); at++) {
    if (rows[at]!.filter(isWord).every(isLimit)) continue;
    const next = measure(rows[at]!);
    const isSameLine = Math.abs(next.base - base) < 1 && next.left >= right && next.size === size;
    return at > from && isSameLine ? at : 0;
  }
  return 0;
}
