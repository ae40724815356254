/** Programs in a PDF keep their lines and indents, which say as much as their words. */
import { isProgram as isProgramText, programLines } from '../programText.ts';
import { CHINESE } from './characters.ts';
import { type Line, stepsOf } from './lines.ts';

/** Of the lines of a page, those that belong to programs. */
export function programsAmong<Each extends Line>(lines: readonly Each[]): Set<Each> {
  const isProgram = looksLikeProgram(lines);
  const found = new Set<Each>();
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

function looksLikeProgram(lines: readonly Line[]): boolean[] {
  const isProgram = lines.map(({ program }) => program !== null && !CHINESE.test(program.text));
  const size = smallest(lines.filter((_, at) => isProgram[at]).map((line) => line.size));
  const steps = stepsOf(lines);
  const usualStep = smallest(steps.filter((step, at) => step > 0.9 * size && lines[at]!.size > 0.9 * size));
  const isClose = steps.map((step) => step > 0 && step < 1.2 * usualStep);
  const follows = (at: number) => at > 0 && isProgram[at - 1]! && isClose[at - 1]!;
  const leads = (at: number) => !!isProgram[at + 1] && isClose[at]!;
  // Elsewhere a comment in Chinese would be a sentence that begins with a command.
  for (const [at, { program }] of lines.entries()) isProgram[at] ||= program !== null && follows(at);
  for (const at of [...lines.keys()].reverse()) isProgram[at] ||= lines[at]!.program !== null && leads(at);
  for (const [at, { text, left }] of lines.entries()) {
    const isComment = !/[a-z]|[。：]$/i.test(text) && follows(at) && leads(at);
    isProgram[at] ||= isComment && left > lines[at - 1]!.left - 1;
  }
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
