/** Some programs write the formulas of a page behind its text, which leaves a hole for each in its sentence. */
import { baseOf, isWord, leftOf, type PdfText, type Row, rightOf } from './rows.ts';

/** This and all that follow are times the size of the letters. */
const NARROWEST_HOLE = 0.6;
/** Between a formula and the text beside it. Columns stand further apart. */
const WIDEST_EDGE = 1;
/** How far the parts of a formula stand above and below its line, which is less than the next one. */
const FURTHEST = 1.1;

export function fillHoles(pieces: Row): Row {
  const start = pieces.findIndex((piece, at) => at > 0 && isAbove(piece, pieces[at - 1]!));
  if (start < 0) return pieces;
  const moved = new Set<PdfText>();
  const filled = pieces.map((piece, at) => {
    const [before, next] = [pieces[at - 1], pieces[at + 1]];
    // Before a fraction the line goes on higher.
    const isHole = before && next && baseOf(before) === baseOf(next) && isWide(piece, before.height);
    const formula = isHole ? findFormula(pieces, Math.max(start, at + 2), piece, before.height) : [];
    for (const part of formula) moved.add(part);
    return formula.length > 0 ? formula.map((part) => ({ ...part, hasEOL: false })) : [piece];
  });
  return filled.flatMap((parts, at) => (moved.has(pieces[at]!) ? [] : parts));
}

function isWide(blank: PdfText, size: number): boolean {
  return !isWord(blank) && blank.width > NARROWEST_HOLE * size;
}

/** Normally a page goes on below, or to the right. */
function isAbove(piece: PdfText, last: PdfText): boolean {
  const step = baseOf(piece) - baseOf(last);
  // The end of a line can be a piece of its own, without a height.
  return step > (piece.height || last.height) || (Math.abs(step) < 1 && leftOf(piece) < leftOf(last));
}

/** Pieces that follow each other from `start` on, and fill the hole. */
function findFormula(pieces: Row, start: number, hole: PdfText, size: number): Row {
  const isInside = (piece: PdfText) =>
    leftOf(piece) > leftOf(hole) - 0.2 * size &&
    rightOf(piece) < rightOf(hole) + 0.2 * size &&
    Math.abs(baseOf(piece) - baseOf(hole)) < FURTHEST * size;
  // Large tables have thousands of holes, and hardly a piece behind them.
  let first = start;
  while (first < pieces.length && !(isWord(pieces[first]!) && isInside(pieces[first]!))) first++;
  let end = first;
  while (end < pieces.length && isInside(pieces[end]!)) end++;
  const formula = pieces.slice(first, end);
  const isFull =
    formula.some((piece) => leftOf(piece) - leftOf(hole) < WIDEST_EDGE * size) &&
    formula.some((piece) => rightOf(hole) - rightOf(piece) < WIDEST_EDGE * size);
  // What only stands above or below belongs to another line.
  const heights = formula.filter(isWord).map((piece) => (baseOf(piece) - baseOf(hole)) / size);
  const isOnLine =
    heights.some((height) => Math.abs(height) < 0.1) ||
    (heights.some((height) => height > 0) && heights.some((height) => height < 0));
  return isFull && isOnLine ? formula : [];
}
