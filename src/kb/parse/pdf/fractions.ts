/**
 * The halves of a fraction stand above and below the line to which it belongs. Read one after the other they would make
 * another number.
 */
import { fractionText } from '../formulaText.ts';
import { rowText } from './formulas.ts';
import { endOfHalf, lettersOf, measureHalf } from './halves.ts';
import { baseOf, isSmall, isWord, leftOf, type PdfText, type Row, rightOf } from './rows.ts';

/** How far one is below the other. This and all that follow are times the size of the letters. */
const [LEAST_DROP, LARGEST_DROP] = [0.8, 2.5];
const LARGEST_OFFSET = 0.3;
/** The line goes on so near, but a high bracket can stand between. */
const FURTHEST = 3;
const NEIGHBOURS = 8;

const DEEPEST = 4;

/** One can hold others. */
export function joinFractions(pieces: Row, depth = 0): Row {
  const joined: PdfText[] = [];
  let last: PdfText | undefined;
  for (let at = 0; at < pieces.length; at++) {
    const piece = pieces[at]!;
    const step = last ? Math.abs(baseOf(last) - baseOf(piece)) : Number.POSITIVE_INFINITY;
    const isScript = !!last && isSmall(piece, last.height) && step < last.height;
    const fraction = isWord(piece) && !isScript && step > 1 ? readFraction(pieces, at) : null;
    joined.push(fraction?.piece ?? piece);
    if (fraction) at = fraction.end - 1;
    if (isWord(piece) && !isScript) last = joined.at(-1);
  }
  return joined.length < pieces.length && depth < DEEPEST ? joinFractions(joined, depth + 1) : joined;
}

function readFraction(pieces: Row, start: number): { piece: PdfText; end: number } | null {
  const middle = endOfHalf(pieces, start);
  const end = endOfHalf(pieces, middle);
  if (end === middle) return null;
  const [over, under] = [pieces.slice(start, middle), pieces.slice(middle, end)];
  const [above, below] = [measureHalf(over), measureHalf(under)];
  const { size } = above;
  const drop = (above.base - below.base) / size;
  const offset = (above.left + above.right - below.left - below.right) / 2 / size;
  const isOneSize = Math.abs(below.size / size - 1) < 0.1;
  if (!isOneSize || drop < LEAST_DROP || drop > LARGEST_DROP || Math.abs(offset) > LARGEST_OFFSET)
    return null;
  const [left, right] = [Math.min(above.left, below.left), Math.max(above.right, below.right)];
  const isOnItsLine = (piece: PdfText) =>
    isWord(piece) &&
    Math.abs(piece.height / size - 1) < 0.1 &&
    Math.abs(baseOf(piece) - (above.base + below.base) / 2) < 0.3 * size &&
    leftOf(piece) - right < FURTHEST * size &&
    left - rightOf(piece) < FURTHEST * size;
  const before = pieces.slice(Math.max(0, start - NEIGHBOURS), start);
  const line = [...before, ...pieces.slice(end, end + NEIGHBOURS)].filter(isOnItsLine);
  const halves = [rowText(over, lettersOf(over)), rowText(under, lettersOf(under))] as const;
  if (line.length === 0 || !halves.every((half) => isHalf(half, line))) return null;
  const transform = [...over[0]!.transform.slice(0, 4), left, baseOf(line[0]!)];
  const str = fractionText(...halves);
  return { piece: { ...under.at(-1)!, str, transform, width: right - left, height: size }, end };
}

/** Of a sum. */
const LIMITS = /[_^]\([^()]*\)/g;

/** Also equations, the parts of a high bracket and the lines in the cells of a table stand so beside a line. */
function isHalf(text: string, line: Row): boolean {
  if (!/[\p{L}\p{N}]/u.test(text) || /[=<>]|[+−×·]$/.test(text.replace(LIMITS, ''))) return false;
  return !/\p{sc=Han}|\p{L}{4}/u.test(text) || line.some(({ str }) => /[=+−×÷·<>≤≥≈≠]/.test(str));
}
