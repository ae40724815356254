/** Where the lines of a PDF stand among those around them. */
import { type Line, stepsOf } from './lines.ts';

export interface PlacedLine extends Line {
  page: number;
  /** Where the lines of its column begin and end. */
  column: { left: number; right: number };
  /** How far it stands from where most lines of such pages begin. */
  indent: number;
  /** There is more room below it than between the lines around. */
  isApart: boolean;
}

/** Lines around it in the same column show how long one can be. */
const NEIGHBOURS = 20;
/** Times the size of the letters. */
export const DEEPEST_INDENT = 3;

export function placeLines(pages: readonly Line[][]): PlacedLine[][] {
  const margins = [0, 1].map((side) => findMargin(pages.filter((_, page) => page % 2 === side).flat()));
  return pages.map((lines, page) => {
    const steps = stepsOf(lines);
    return lines.map((line, at) => ({
      ...line,
      page,
      column: findColumn(lines, at),
      indent: line.left - margins[page % 2]!,
      isApart: isGap(steps, at, line.size),
    }));
  });
}

/** Left and right pages of a book have margins of their own. */
function findMargin(lines: readonly Line[]): number {
  const counts = new Map<number, number>();
  for (const { left, program } of lines)
    if (!program) counts.set(Math.round(left), (counts.get(Math.round(left)) ?? 0) + 1);
  return [...counts].reduce((most, each) => (each[1] > most[1] ? each : most), [0, 0])[0];
}

function findColumn(lines: readonly Line[], at: number): PlacedLine['column'] {
  const line = lines[at]!;
  const column = lines
    .slice(Math.max(0, at - NEIGHBOURS), at + NEIGHBOURS)
    .filter(({ left }) => Math.abs(left - line.left) < DEEPEST_INDENT * line.size);
  const left = Math.min(...column.map((each) => each.left));
  const right = Math.max(...column.map((each) => each.right));
  return { left, right };
}

const WIDEST_STEP = 1.4;

function isGap(steps: readonly number[], at: number, size: number): boolean {
  // Letters that stand lower than their line make one step wider and the next one narrower.
  const others = [steps[at - 1] ?? 0, steps[at + 1] ?? 0].filter((step) => step > 1.1 * size);
  return steps[at]! > WIDEST_STEP * Math.min(...others);
}
