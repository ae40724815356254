/**
 * A PDF page knows only where each line stands. Its lines become paragraphs again, or no search would find a Chinese word
 * that a line has cut in two, and no reader a paragraph.
 */
import { plainCharacters } from './pdfCharacters.ts';

/** A piece of a line, as the library gives it. */
interface PdfText {
  str: string;
  /** The last two numbers are its place on the page. */
  transform: number[];
  width: number;
  height: number;
  hasEOL: boolean;
}

interface Line {
  text: string;
  left: number;
  right: number;
  /** Of most of its letters. */
  size: number;
}

export function paragraphsOf(pieces: readonly PdfText[]): string[] {
  const lines = readLines(pieces);
  const paragraphs: string[] = [];
  for (const [at, line] of lines.entries()) {
    const last = lines[at - 1];
    if (last && goesOn(last, line, columnEnd(lines, at - 1)))
      paragraphs.push(joinLines(paragraphs.pop()!, line.text));
    else paragraphs.push(line.text);
  }
  return paragraphs;
}

function readLines(pieces: readonly PdfText[]): Line[] {
  const lines: Line[] = [];
  let open: PdfText[] = [];
  const close = () => {
    const words = open.filter(({ str }) => str.trim() !== '');
    const [first, last] = [words[0], words.at(-1)];
    if (first && last) {
      const main = words.reduce((longest, word) => (word.width > longest.width ? word : longest));
      lines.push({
        text: plainCharacters(open.map(({ str }) => str).join('')).trim(),
        left: first.transform[4]!,
        right: last.transform[4]! + last.width,
        size: main.height,
      });
    }
    open = [];
  };
  for (const piece of pieces) {
    open.push(piece);
    if (piece.hasEOL) close();
  }
  close();
  return lines;
}

/** Lines around it in the same column show how long one can be. */
const NEIGHBOURS = 20;
/** Times the size of the letters. */
const DEEPEST_INDENT = 3;

function columnEnd(lines: readonly Line[], at: number): number {
  const { left, size } = lines[at]!;
  const column = lines
    .slice(Math.max(0, at - NEIGHBOURS), at + NEIGHBOURS)
    .filter((line) => Math.abs(line.left - left) < DEEPEST_INDENT * size);
  return Math.max(...column.map(({ right }) => right));
}

/** A line that ends although the next word would have had room is the last one of its paragraph. */
function goesOn(line: Line, next: Line, end: number): boolean {
  const indent = (next.left - line.left) / line.size;
  return (
    Math.abs(next.size / line.size - 1) < 0.1 &&
    indent < 0.5 &&
    indent > -DEEPEST_INDENT &&
    line.right + firstWordWidth(next) > end
  );
}

/** A Chinese character with the mark behind it, which can't begin a line; a Latin letter is half as wide. */
function firstWordWidth({ text, size }: Line): number {
  const letters = /^[!-~]*/.exec(text)![0].length;
  return size * Math.max(2.5, letters / 2);
}

const CHINESE = '[\\u3000-\\u9fff\\uff00-\\uffef]';
const WITHOUT_SPACE = new RegExp(`${CHINESE}\\n|\\n${CHINESE}`);

function joinLines(text: string, next: string): string {
  if (WITHOUT_SPACE.test(`${text.at(-1)}\n${next[0]}`)) return text + next;
  const isCutWord = /[a-z]-$/.test(text.slice(-2)) && /^[a-z]/.test(next);
  return isCutWord ? text.slice(0, -1) + next : `${text} ${next}`;
}
