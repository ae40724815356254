/** Programs in a PDF keep their lines and indents, which say as much as their words. */
import { isProgram as isProgramText, programLines } from '../programText.ts';
import { CHINESE } from './characters.ts';
import type { PlacedLine } from './columns.ts';
import { type Line, stepsOf } from './lines.ts';

/** Of the lines of all pages, those that belong to programs. One can go on over the end of a page. */
export function programsAmong(pages: readonly PlacedLine[][]): Set<PlacedLine> {
  const lines = pages.flat();
  const isProgram = looksLikeProgram(lines, pages.flatMap(closeLines));
  const found = new Set<PlacedLine>();
  for (let start = isProgram.indexOf(true); start >= 0; start = isProgram.indexOf(true, start)) {
    const end = isProgram.indexOf(false, start);
    const run = lines.slice(start, end < 0 ? undefined : end);
    const text = run.map((line) => line.text).join('\n');
    // Some books are typewritten, and many print names and addresses so.
    if (isProgramText(text) && /[^\w.,:/~-]/.test(text)) for (const line of run) found.add(line);
    start += run.length;
  }
  return found;
}

const isPlain = ({ program }: Line) => program !== null && !CHINESE.test(program.text);

const BEGINS_COMMENT = /^(?:#|\/[/*]|--|%)/;
const isSentence = ({ text }: Line) => /[。：]$/.test(text) && !BEGINS_COMMENT.test(text);

/** Which lines of a page have the next one right below them. Over its end only a program goes on so. */
function closeLines(lines: readonly Line[], page: number, pages: readonly Line[][]): boolean[] {
  const programs = lines.filter(isPlain);
  const size = smallest((programs.length > 0 ? programs : lines).map((line) => line.size));
  const steps = stepsOf(lines);
  const usualStep = smallest(steps.filter((step, at) => step > 0.9 * size && lines[at]!.size > 0.9 * size));
  const goesOn = ![lines.at(-1), pages[page + 1]?.[0]].some((line) => line && isSentence(line));
  return lines.map((line, at) => {
    if (at === steps.length) return goesOn;
    // In a program the font of Chinese words can make a line higher.
    const widest = [line, lines[at + 1]!].some(isSentence) ? 1.2 : 1.3;
    return steps[at]! > 0 && steps[at]! < widest * usualStep;
  });
}

function looksLikeProgram(lines: readonly PlacedLine[], isClose: readonly boolean[]): boolean[] {
  const isProgram = lines.map(isPlain);
  const follows = (at: number) => at > 0 && isProgram[at - 1]! && isClose[at - 1]!;
  const leads = (at: number) => !!isProgram[at + 1] && isClose[at]!;
  const isInside = (at: number) => follows(at) && leads(at) && lines[at]!.indent > lines[at - 1]!.indent - 1;
  // Elsewhere a comment in Chinese would be a sentence that begins with a command.
  for (const [at, { program }] of lines.entries()) isProgram[at] ||= program !== null && follows(at);
  for (const at of [...lines.keys()].reverse()) {
    const { program, text, indent } = lines[at]!;
    // The font of comments can be one of its own, with too few words to be known.
    const isComment = BEGINS_COMMENT.test(text) && Math.abs(indent - (lines[at + 1]?.indent ?? 0)) < 1;
    isProgram[at] ||= (program !== null || isComment) && leads(at);
  }
  for (const [at, { text }] of lines.entries())
    isProgram[at] ||= !/[a-z]|[。：]$/i.test(text) && isInside(at);
  return isProgram;
}

/** `lines` follow each other, also over the end of a page. */
export function programText(lines: readonly (Line & { indent: number })[]): string {
  const { letter } = lines.find(({ program }) => program)!.program!;
  const least = smallest(lines.map(({ indent }) => indent));
  const steps = stepsOf(lines);
  const usualStep = smallest(steps.filter((step) => step > 0));
  const text = lines.map(({ text, program, indent }, at) => {
    const isApart = at > 0 && steps[at - 1]! > 1.6 * usualStep;
    const blanks = ' '.repeat(Math.round((indent - least) / letter));
    return (isApart ? '\n' : '') + blanks + (program?.text ?? text);
  });
  return programLines(text.join('\n')).join('\n');
}

/** Of a page or a program, which can have more lines than a function takes arguments. */
function smallest(numbers: readonly number[]): number {
  return numbers.reduce((least, each) => Math.min(least, each), Number.POSITIVE_INFINITY);
}
