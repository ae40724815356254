/**
 * The lines of a PDF become paragraphs again, or no search would find a Chinese word that a line has cut in two, and no
 * reader a paragraph.
 */
import { isContentsLine } from '../../chunks/contents.ts';
import type { PrintedParagraph } from '../headingsByLook.ts';
import { beginsItem } from '../listItems.ts';
import { CHINESE } from './characters.ts';
import { DEEPEST_INDENT, type PlacedLine, placeLines } from './columns.ts';
import { type Line, SENTENCE_END, WIDE_GAP } from './lines.ts';
import { programsAmong, programText } from './programs.ts';

/** With the place of its first line. */
export interface PdfParagraph extends PrintedParagraph {
  page: number;
  base: number;
}

/** Lines that belong together. */
interface Block {
  lines: [PlacedLine, ...PlacedLine[]];
  isProgram: boolean;
}

export function paragraphsOf(pages: readonly Line[][]): PdfParagraph[] {
  const blocks: Block[] = [];
  /** They wait for the end of the paragraph that goes on behind them. */
  const notes: Block[] = [];
  const placed = placeLines(pages);
  const programs = programsAmong(placed);
  for (const lines of placed) {
    const foot = findNotes(lines);
    for (const [at, line] of lines.entries()) {
      const isProgram = programs.has(line);
      const open = at < foot ? blocks.at(-1) : at > foot && notes.at(-1);
      if (open && belongsTo(open, line, isProgram)) open.lines.push(line);
      else if (at < foot) blocks.push(...notes.splice(0), { lines: [line], isProgram });
      else notes.push({ lines: [line], isProgram });
    }
  }
  return [...blocks, ...notes].map(toParagraph);
}

function toParagraph({ lines, isProgram }: Block): PdfParagraph {
  const [{ page, base, size }] = lines;
  const text = isProgram ? programText(lines) : lines.map((line) => line.text).reduce(joinLines);
  return { text, page, base, size: Math.round(10 * size) / 10 };
}

function belongsTo({ lines, isProgram }: Block, next: PlacedLine, isNextProgram: boolean): boolean {
  const last = lines.at(-1)!;
  if (isProgram) return isNextProgram && !isBeside(next, last);
  const isNewSentence = SENTENCE_END.test(last.text);
  // The names in a sentence can fill whole lines.
  if (isNextProgram && isNewSentence) return false;
  const isItem = beginsItem(next.text, lines[0].text, isNewSentence || EMPTY_BRACKETS.test(last.text));
  return !isItem && !endsItem(lines, next) && goesOn(last, next);
}

/** For the answer to a question, above those from which it can be chosen. */
const EMPTY_BRACKETS = /[（(]\s*[)）]$/;

/** The lines of an item stand below its words. What stands below its mark is no more of it. */
function endsItem([first, second]: Block['lines'], next: PlacedLine): boolean {
  const isHanging = second && second.left > first.left + LEAST_INDENT * first.size;
  return !!isHanging && next.page === second.page && next.left < second.left - LEAST_INDENT * first.size;
}

/** Where the notes at the foot of a page begin: apart from the text, with a raised number. */
function findNotes(lines: readonly PlacedLine[]): number {
  const start = lines.findIndex((line, at) => {
    const above = lines[at - 1];
    return above && /^\^[\d*†]/.test(line.text) && above.base - line.base > 1.8 * above.size;
  });
  const isFoot = start > 0 && lines.slice(start).every(({ base }) => base <= lines[start]!.base);
  return isFoot ? start : lines.length;
}

/** Times the size of the letters. A bracket that begins a Chinese line stands out by less. */
const LEAST_INDENT = 0.9;

/** In the next column. */
function isBeside(line: PlacedLine, last: PlacedLine): boolean {
  return line.base > last.base && Math.abs(line.indent - last.indent) > NARROWEST_COLUMN * line.size;
}

/** A line that ends although the next word would have had room is the last one of its paragraph. */
function goesOn(line: PlacedLine, next: PlacedLine): boolean {
  const isElsewhere = next.page > line.page || next.base > line.base;
  // Another column or page only goes on with a sentence, and may stand further to one side.
  if (isElsewhere ? SENTENCE_END.test(line.text) || isNarrower(line, next) : line.isApart) return false;
  const shift = isElsewhere ? next.column.left - line.column.left : 0;
  const indent = (next.left - line.left - shift) / line.size;
  const isBelowWords = Math.abs(next.left - line.textLeft - shift) < LEAST_INDENT * line.size;
  return (
    Math.abs(next.size / line.size - 1) < 0.1 &&
    (isBelowWords || (indent < LEAST_INDENT && indent > -DEEPEST_INDENT)) &&
    line.right + firstWordWidth(next) > line.column.right &&
    line.right - line.left > NARROWEST_COLUMN * line.size &&
    Math.max(line.gap, next.gap) < WIDE_GAP &&
    !isContentsLine(line.text)
  );
}

/** A formula at the end of a page fills only a column of its own. */
function isNarrower({ column }: PlacedLine, next: PlacedLine): boolean {
  return column.right - column.left < 0.8 * (next.column.right - next.column.left);
}

/** Lines of a list can all be equally short. */
const NARROWEST_COLUMN = 8;

/** A Chinese character with the mark behind it, which can't begin a line; a Latin letter is half as wide. */
function firstWordWidth({ text, size }: Line): number {
  const [, letters = '', mark = ''] = /^([!-~]*)([，。、；：？！）》”]?)/.exec(text)!;
  return size * Math.max(2.5, letters.length / 2 + mark.length);
}

const WITHOUT_SPACE = new RegExp(`${CHINESE.source}\\n|\\n${CHINESE.source}`);

function joinLines(text: string, next: string): string {
  if (WITHOUT_SPACE.test(`${text.at(-1)}\n${next[0]}`)) return text + next;
  const isCutWord = /[a-z]-$/.test(text.slice(-2)) && /^[a-z]/.test(next);
  return isCutWord ? text.slice(0, -1) + next : `${text} ${next}`;
}
