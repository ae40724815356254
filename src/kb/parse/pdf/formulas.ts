/** What makes a formula of letters is where they stand. In one line of text that becomes signs. */
import { fractionText, type ScriptMark, scriptText } from '../formulaText.ts';
import { baseOf, isOperator, isSmall, isWord, measure, type PdfText, type Row } from './rows.ts';

/** Pieces that stand equally high. */
interface Run {
  pieces: Row;
  mark: ScriptMark | '';
}

/** `letters` tell how large it is, and how high it stands. */
export function rowText(row: Row, letters = row): string {
  const runs = runsOf(row, letters);
  let text = '';
  for (let at = 0; at < runs.length; at++) {
    const { pieces, mark } = runs[at]!;
    const under = runs[at + 1];
    if (mark === '') {
      const plain = pieces.map(({ str }) => str).join('');
      const before = runs[at - 1]?.pieces.findLast(({ str }) => str !== '')?.str ?? '';
      // The next number is no part of an exponent.
      text += /\d\d/.test(before.slice(-1) + plain[0]) ? ` ${plain}` : plain;
    } else if (under && isFraction(runs[at]!, under, text)) {
      text += fractionText(rowText(pieces), rowText(under.pieces));
      at++;
    } else text += scriptText(mark, rowText(pieces));
  }
  return text;
}

const MOST_LIMITS = 10;

function runsOf(row: Row, letters: Row): Run[] {
  if (!row.some(isWord)) return [{ pieces: row, mark: '' }];
  const { size, base } = measure(letters);
  // A bracket behind a sum or a fraction is drawn from its upper end, and often comes as a line of its own.
  const isHigh = (piece: PdfText) =>
    /^[)\]}|]$/.test(piece.str) &&
    (piece === row.find(isWord) || Math.abs(baseOf(piece) - base) > 0.3 * size);
  const isLetter = (piece: PdfText) => isWord(piece) && !isSmall(piece, size) && !isOperator(piece);
  /** The height of the letter that carries what stands beside it: the one before, or the one that a sum is about. */
  let carrier = baseOf(row.find(isLetter) ?? row[0]!);
  const runs: { pieces: PdfText[]; mark: Run['mark'] }[] = [];
  for (const [at, piece] of row.entries()) {
    const last = runs.at(-1);
    // A root is drawn downwards from its place, and so can be a sum.
    const isHanging = piece.str === '√' || (isOperator(piece) && isSmall(piece, size));
    const placed = isHanging ? (row.slice(at + 1, at + 3).find(isWord) ?? piece) : piece;
    const step = (baseOf(placed) - carrier) / size;
    let mark: Run['mark'] = '';
    if (!isWord(piece)) mark = last?.mark ?? '';
    else if (isSmall(piece, size) && Math.abs(step) > 0.1) mark = step > 0 ? '^' : '_';
    if (last?.mark === mark) last.pieces.push(piece);
    else runs.push({ pieces: [piece], mark });
    const letter = isOperator(piece)
      ? row.slice(at, at + MOST_LIMITS).find(isLetter)
      : isLetter(piece) && piece;
    if (letter) carrier = isHigh(letter) ? baseOf(letter) - size / 2 : baseOf(letter);
  }
  return runs;
}

/** One above the other, without a letter before them that could carry both. */
function isFraction(over: Run, under: Run, before: string): boolean {
  if (over.mark !== '^' || under.mark !== '_' || /[\p{L}\d)\]}|]$|[∑∏∫]\s*$/u.test(before)) return false;
  const [first, second] = [measure(over.pieces), measure(under.pieces)];
  return first.left < second.right && second.left < first.right;
}
