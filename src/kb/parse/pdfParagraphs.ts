/**
 * The lines of a PDF become paragraphs again, or no search would find a Chinese word that a line has cut in two, and no
 * reader a paragraph.
 */
import { isContentsLine } from '../chunks/contents.ts';
import type { PrintedParagraph } from './headingsByLook.ts';
import { type Line, WIDE_GAP } from './pdfLines.ts';
import { programsAmong, programText } from './pdfPrograms.ts';

interface PlacedLine extends Line {
  page: number;
  /** Where the lines of its column begin and end. */
  column: { left: number; right: number };
  /** How far it stands from where most lines begin. */
  indent: number;
}

/** With the place of its first line. */
export interface PdfParagraph extends PrintedParagraph {
  page: number;
  base: number;
}

export function paragraphsOf(pages: readonly Line[][]): PdfParagraph[] {
  const paragraphs: PdfParagraph[] = [];
  /** They wait for the end of the paragraph that goes on behind them. */
  const notes: PdfParagraph[] = [];
  let last: PlacedLine | undefined;
  const programs = new Map<PdfParagraph, PlacedLine[]>();
  const margins = [0, 1].map((side) => findMargin(pages.filter((_, page) => page % 2 === side).flat()));
  for (const lines of pages.map((lines, page) => placeLines(lines, page, margins[page % 2]!))) {
    const foot = findNotes(lines);
    const inPrograms = programsAmong(lines);
    for (const line of lines.slice(0, foot)) {
      const program = programs.get(paragraphs.at(-1)!);
      const isProgram = inPrograms.has(line);
      if (program && isProgram && !isBeside(line, last!)) program.push(line);
      else if (last && !program && !(isProgram && SENTENCE_END.test(last.text)) && goesOn(last, line))
        addLine(paragraphs.at(-1)!, line);
      else {
        paragraphs.push(...notes.splice(0), beginWith(line));
        if (isProgram) programs.set(paragraphs.at(-1)!, [line]);
      }
      last = line;
    }
    for (const [at, line] of lines.slice(foot).entries()) {
      if (at > 0 && goesOn(lines[foot + at - 1]!, line)) addLine(notes.at(-1)!, line);
      else notes.push(beginWith(line));
    }
  }
  for (const [paragraph, lines] of programs) paragraph.text = programText(lines);
  return [...paragraphs, ...notes];
}

function beginWith({ text, page, base, size }: PlacedLine): PdfParagraph {
  return { text, page, base, size: Math.round(10 * size) / 10 };
}

function addLine(paragraph: PdfParagraph, line: Line): void {
  paragraph.text = joinLines(paragraph.text, line.text);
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

/** Lines around it in the same column show how long one can be. */
const NEIGHBOURS = 20;
/** Both times the size of the letters. A bracket that begins a Chinese line stands out by less than an indent. */
const [LEAST_INDENT, DEEPEST_INDENT] = [0.9, 3];

/** Left and right pages of a book have margins of their own. */
function findMargin(lines: readonly Line[]): number {
  const counts = new Map<number, number>();
  for (const { left, program } of lines)
    if (!program) counts.set(Math.round(left), (counts.get(Math.round(left)) ?? 0) + 1);
  return [...counts].reduce((most, each) => (each[1] > most[1] ? each : most), [0, 0])[0];
}

function placeLines(lines: readonly Line[], page: number, margin: number): PlacedLine[] {
  return lines.map((line, at) => {
    const column = lines
      .slice(Math.max(0, at - NEIGHBOURS), at + NEIGHBOURS)
      .filter(({ left }) => Math.abs(left - line.left) < DEEPEST_INDENT * line.size);
    const left = Math.min(...column.map((each) => each.left));
    const right = Math.max(...column.map((each) => each.right));
    return { ...line, page, column: { left, right }, indent: line.left - margin };
  });
}

/** In the next column. */
function isBeside(line: PlacedLine, last: PlacedLine): boolean {
  return line.base > last.base && Math.abs(line.indent - last.indent) > NARROWEST_COLUMN * line.size;
}

/** A line that ends although the next word would have had room is the last one of its paragraph. */
function goesOn(line: PlacedLine, next: PlacedLine): boolean {
  const isElsewhere = next.page > line.page || next.base > line.base;
  // Another column or page only goes on with a sentence, and may stand further to one side.
  if (isElsewhere && SENTENCE_END.test(line.text)) return false;
  const shift = isElsewhere ? next.column.left - line.column.left : 0;
  const indent = (next.left - line.left - shift) / line.size;
  return (
    Math.abs(next.size / line.size - 1) < 0.1 &&
    indent < LEAST_INDENT &&
    indent > -DEEPEST_INDENT &&
    line.right + firstWordWidth(next) > line.column.right &&
    line.right - line.left > NARROWEST_COLUMN * line.size &&
    line.gap < WIDE_GAP &&
    !isContentsLine(line.text)
  );
}

/** Lines of a list can all be equally short. */
const NARROWEST_COLUMN = 8;

const SENTENCE_END = /[。！？.!?:：][”"’')）]?$/;

/** A Chinese character with the mark behind it, which can't begin a line; a Latin letter is half as wide. */
function firstWordWidth({ text, size }: Line): number {
  const [, letters = '', mark = ''] = /^([!-~]*)([，。、；：？！）》”]?)/.exec(text)!;
  return size * Math.max(2.5, letters.length / 2 + mark.length);
}

const CHINESE = '[\\u3000-\\u9fff\\uff00-\\uffef]';
const WITHOUT_SPACE = new RegExp(`${CHINESE}\\n|\\n${CHINESE}`);

function joinLines(text: string, next: string): string {
  if (WITHOUT_SPACE.test(`${text.at(-1)}\n${next[0]}`)) return text + next;
  const isCutWord = /[a-z]-$/.test(text.slice(-2)) && /^[a-z]/.test(next);
  return isCutWord ? text.slice(0, -1) + next : `${text} ${next}`;
}
