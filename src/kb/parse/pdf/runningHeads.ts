/**
 * Books repeat their title, that of the chapter and the page's number at the edges of their pages. There they would cut
 * sentences in two, and stand among the passages.
 */
import { isTitle } from '../../chunks/contents.ts';
import { type Line, stepsOf, WIDE_GAP } from './lines.ts';

/** Left and right pages have heads of their own. */
const NEIGHBOURS = [-2, -1, 1, 2];

/** On slides only small lines are heads: larger ones at the same place are their titles. */
export function withoutRunningHeads(pages: readonly Line[][], areSlides: boolean): Line[][] {
  const widest = pages.flat().reduce((most, line) => Math.max(most, widthOf(line)), 0);
  const steps = pages.flatMap((lines) => stepsOf(downwards(lines))).sort((a, b) => a - b);
  // Most are those from line to line; headings and paragraphs make wider ones.
  const usualStep = steps[steps.length >> 2] ?? 0;
  const sizes = pages.flatMap((lines) => lines.map(({ size }) => size)).sort((a, b) => a - b);
  const largestHead = areSlides ? 1.1 * sizes[sizes.length >> 1]! : Number.POSITIVE_INFINITY;
  const apart = (lines: readonly Line[]) => linesApart(lines, usualStep, widest);
  const edges = pages.map((lines) => [apart(downwards(lines)), apart(downwards(lines).reverse())]);
  const numberings = findNumberings(edges);
  const isAtUsualPlace = headPlace(edges, pages.filter(({ length }) => length > 0).length);
  const titles = new Set<string>();
  return pages.map((lines, page) => {
    for (const line of lines)
      if (!isAtUsualPlace(line) && isTitle(line.text.replace(/[?？]$/, ''))) titles.add(wordsOf(line));
    const heads = edges[page]!.flatMap((edge, side) => {
      const isNeighbours = (line: Line) =>
        NEIGHBOURS.some((step) => edges[page + step]?.[side]?.some((other) => isRepeated(line, other, step)));
      const isHead = (line: Line) =>
        pageNumbers(line).some((number) => numberings.has(number - page)) ||
        (line.size < largestHead &&
          (isNeighbours(line) || (isAtUsualPlace(line) && isMadeOf(wordsOf(line), titles))));
      return edge.every(isHead) ? edge : [];
    });
    return heads.length > 0 ? lines.filter((line) => !heads.includes(line)) : lines;
  });
}

/** Without blanks and dots, and in small letters: some heads are printed in capitals, and "1.2" as "1.2.". */
function wordsOf({ text }: Line): string {
  return text.replace(/[\s.]+/g, '').toLowerCase();
}

/** Of one title, or of those of a chapter and its section; the number of a chapter often stands above its name. */
function isMadeOf(words: string, titles: ReadonlySet<string>, most = 3): boolean {
  if (titles.has(words)) return true;
  const isSplit = (_: string, at: number) =>
    titles.has(words.slice(0, at)) && isMadeOf(words.slice(at), titles, most - 1);
  return most > 1 && Array.from(words).some(isSplit);
}

/**
 * Tells whether most pages have a line of this size at this height, as heads are printed. One that names the section which
 * begins on its page is often no other page's. `pageCount` is that of the pages with text.
 */
function headPlace(edges: readonly Line[][][], pageCount: number): (line: Line) => boolean {
  const counts = new Map<string, number>();
  const placeOf = ({ base, size }: Line) => `${Math.round(base)} ${Math.round(size)}`;
  for (const place of edges.flatMap((sides) => [...new Set(sides.flat().map(placeOf))]))
    counts.set(place, (counts.get(place) ?? 0) + 1);
  return (line) => (counts.get(placeOf(line)) ?? 0) > pageCount / 2;
}

function downwards(lines: readonly Line[]): Line[] {
  return lines.toSorted((a, b) => b.base - a.base);
}

const MOST_HEAD_LINES = 3;

/** Those from the edge of a page inwards that stand apart from its text, which fills the width, or are smaller. */
function linesApart(lines: readonly Line[], usualStep: number, widest: number): Line[] {
  const steps = stepsOf(lines.slice(0, MOST_HEAD_LINES + 1)).map(Math.abs);
  const isLast = (step: number, at: number) =>
    step > 1.2 * usualStep || lines[at]!.size < 0.9 * lines[at + 1]!.size;
  const end = steps.findIndex(isLast) + 1;
  const apart = lines.slice(0, lines.length === 1 ? 1 : end);
  return apart.every((line) => line.gap > WIDE_GAP || widthOf(line) < 0.8 * widest) ? apart : [];
}

function widthOf({ left, right }: Line): number {
  return right - left;
}

/** At the same place with the same words. The page's number stands apart from them, that of a chapter does not. */
function isRepeated(line: Line, other: Line, step: number): boolean {
  if (Math.abs(line.base - other.base) > 2) return false;
  const [words, otherWords] = [line.text.split(/(\d+)/), other.text.split(/(\d+)/)];
  const isAtEnd = (at: number) => words[at - 1] === '' || words[at + 1] === '';
  const isCounted = (word: string, at: number) =>
    line.gap > 0.9 && isAtEnd(at) && Number(word) + step === Number(otherWords[at]);
  return (
    words.length === otherWords.length &&
    words.every((word, at) => word === otherWords[at] || isCounted(word, at))
  );
}

const ROMAN = ['', 'x', 'xx', 'xxx', 'xl'].flatMap((tens) =>
  ['', 'i', 'ii', 'iii', 'iv', 'v', 'vi', 'vii', 'viii', 'ix'].map((ones) => tens + ones),
);

/** How many pages there are: "3 / 42", "Page 3 of 42", "第 3 页 共 42 页". */
const TOTAL = /(?:(?<=\d)\s*(?:\/|of)|共)\s*\d+/i;

/** What a line says as the number of its page, alone or far from the title beside it. */
function pageNumbers({ text, gap }: Line): number[] {
  const words = text
    .replace(TOTAL, '')
    .replace(/page|[第页|–—·-]/gi, ' ')
    .trim()
    .split(/\s+/);
  const numbers = words.map((word) =>
    /^\d+$/.test(word) ? Number(word) : ROMAN.indexOf(word.toLowerCase()),
  );
  const isAlone = numbers.every((number) => number > 0);
  const ends = isAlone ? numbers : gap > WIDE_GAP ? [numbers[0]!, numbers.at(-1)!] : [];
  return ends.filter((number) => number > 0);
}

/** By how much the numbers of pages differ from their places in the file. */
function findNumberings(edges: readonly Line[][][]): Set<number> {
  const counts = new Map<number, number>();
  for (const [page, sides] of edges.entries()) {
    const steps = new Set(
      sides
        .flat()
        .flatMap(pageNumbers)
        .map((number) => number - page),
    );
    for (const step of steps) counts.set(step, (counts.get(step) ?? 0) + 1);
  }
  return new Set([...counts].flatMap(([step, count]) => (count > 1 ? step : [])));
}
