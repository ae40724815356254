import { baseOf, isOperator, isSmall, isWord, leftOf, type PdfText, type Row, rightOf } from './rows.ts';

const [OPENING, CLOSING] = [/^\s*[([{|]\s*$/, /^\s*[)\]}|]\s*$/];
const NEIGHBOURS = 8;
/** Times the size of the letters. */
const [LEAST_RISE, LARGEST_RISE] = [0.3, 2];
const [LEAST_GAP, WIDEST_GAP] = [-0.5, 1.5];

/**
 * Brackets around a fraction come from a font of their own, and are drawn from their upper end. Here they come down to the
 * line to which they belong.
 */
export function lowerBrackets(pieces: Row): Row {
  const lowered = [...pieces];
  for (const [at, piece] of pieces.entries()) {
    if (!CLOSING.test(piece.str)) continue;
    const before = lowered
      .slice(Math.max(0, at - NEIGHBOURS), at)
      .filter(isWord)
      .reverse();
    if (before[0]) lowered[at] = loweredTo(before, piece, leftOf(piece) - rightOf(before[0]));
  }
  for (const [at, piece] of [...lowered.entries()].reverse()) {
    if (!OPENING.test(piece.str)) continue;
    const behind = lowered.slice(at + 1, at + 1 + NEIGHBOURS).filter(isWord);
    if (behind[0]) lowered[at] = loweredTo(behind, piece, leftOf(behind[0]) - rightOf(piece));
  }
  return lowered;
}

function loweredTo(words: Row, bracket: PdfText, gap: number): PdfText {
  const size = bracket.height;
  const letter = words.find((word) => !isSmall(word, size) && !isOperator(word));
  const isBeside = gap > LEAST_GAP * size && gap < WIDEST_GAP * size;
  if (!letter || !isBeside || letter.fontName === bracket.fontName) return bracket;
  const rise = (baseOf(bracket) - baseOf(letter)) / size;
  const isHigh = rise > LEAST_RISE && rise < LARGEST_RISE;
  return isHigh ? { ...bracket, transform: bracket.transform.with(5, baseOf(letter)) } : bracket;
}
