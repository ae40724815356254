/** Which pieces of a page are the upper or the lower half of a fraction. */
import { accented } from '../formulaText.ts';
import {
  baseOf,
  isOperator,
  isSmall,
  isWord,
  leftOf,
  type Measures,
  measure,
  type PdfText,
  type Row,
  rightOf,
} from './rows.ts';

/** Times the size of the letters. */
const WIDEST_BLANK = 1;
/** More are no half of a fraction. */
const MOST_PIECES = 100;
/** A sum with its limits. */
const MOST_LOOSE = 8;

/** Without its sums, which are drawn at any height, and the small letters, of which there can be more. */
export function lettersOf(half: Row): Row {
  const letters = half.filter((piece) => isWord(piece) && !isOperator(piece));
  const size = letters.reduce((largest, { height }) => Math.max(largest, height), 0);
  return letters.length > 0 ? letters.filter((piece) => !isSmall(piece, size)) : half;
}

export function measureHalf(half: Row): Measures {
  const { left, right } = measure(half);
  return { ...measure(lettersOf(half)), left, right };
}

const isAccent = ({ str }: PdfText) => accented('x', str) !== null;
/** Only the letter behind it tells to which line it belongs. */
const isLoose = (piece: PdfText) => isOperator(piece) || isAccent(piece);

function letterBehind(pieces: Row, at: number): PdfText {
  const loose = pieces[at]!;
  const isLetter = (piece: PdfText) => isWord(piece) && !isLoose(piece) && !isSmall(piece, loose.height);
  return pieces.slice(at, at + MOST_LOOSE).find(isLetter) ?? loose;
}

/** Behind the pieces that follow each other at one height. */
export function endOfHalf(pieces: Row, start: number): number {
  let end = start;
  let last: PdfText | undefined;
  /** Of the last letter with its scripts. */
  let right = 0;
  /** The last one that is no script, and how high it stands. */
  let letter: PdfText | undefined;
  let base = 0;
  for (let at = start; at < Math.min(pieces.length, start + MOST_PIECES); at++) {
    const piece = pieces[at]!;
    if (!isWord(piece)) continue;
    const placed = isLoose(piece) ? letterBehind(pieces, at) : piece;
    letter ??= piece;
    base ||= baseOf(placed);
    const { height: size } = letter;
    const isScript = isSmall(piece, size);
    const isRoot = piece.str === '√' || letter.str === '√';
    const step = Math.abs(baseOf(placed) - base) / size;
    // An index stands below its exponent, and an accent above its letter.
    const isBelow = isScript && leftOf(piece) > rightOf(letter) - 0.1 * size;
    const isUnderAccent = !!last && isAccent(last) && leftOf(piece) > leftOf(last) - 0.5 * size;
    const gap = last ? (leftOf(piece) - right) / size : 0;
    if (gap < -0.1 && !isBelow && !isUnderAccent) break;
    if (gap > WIDEST_BLANK || step > (isRoot ? 2 : isScript ? 0.8 : 0.1)) break;
    if (!isScript) [letter, base] = [piece, baseOf(placed)];
    last = piece;
    right = isScript ? Math.max(right, rightOf(piece)) : rightOf(piece);
    end = at + 1;
  }
  return end;
}
