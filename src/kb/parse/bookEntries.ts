import { readTitle, withoutBlanks } from '../chunks/contents.ts';
import type { Page } from './PageWriter.ts';

/** Of a book's table of contents. */
export interface Entry {
  title: string;
  /** The lowest number is the highest. */
  level: number;
  /** The element at which it begins; empty for the whole file. Absent where only the title tells. */
  place?: string;
}

/**
 * The entries that begin on a page, by their lines, and those that may begin on a later one. Some programs let several lead
 * to one place, or to the top of a printed page. Then their titles tell where they are.
 */
export function findEntries(
  page: Page,
  entries: readonly Entry[],
): { starts: Map<number, Entry>; rest: Entry[] } {
  const starts = new Map<number, Entry>();
  const rest: Entry[] = [];
  let linesOf: Map<string, number[]> | null = null;
  let last = -1;
  for (const entry of entries) {
    const place = entry.place === '' ? 0 : page.places.get(entry.place ?? '');
    const title = withoutBlanks(entry.title);
    let line = place;
    if (place === undefined || starts.has(place) || !isNamed(page.lines, place, title)) {
      linesOf ??= linesByTitle(page);
      const lines = linesOf.get(title) ?? [];
      // What lies behind is of no use to later entries either.
      while (lines.length > 0 && lines.at(-1)! <= last) lines.pop();
      line = lines.pop() ?? place;
    }
    if (line === undefined || starts.has(line)) rest.push(entry);
    else {
      starts.set(line, entry);
      last = line;
    }
  }
  return { starts, rest };
}

/** Its heading can have a number more or less, also on a line above it. */
function isNamed(lines: readonly string[], place: number, title: string): boolean {
  const heading = withoutBlanks(lineAt(lines, place));
  return heading.includes(title) || title.includes(heading) || readTitle(heading).number !== '';
}

const MOST_LINES_BELOW = 2;

/** The last ones first. */
function linesByTitle({ lines, headings, links }: Page): Map<string, number[]> {
  const found = new Map<string, number[]>();
  const add = (title: string, line: number) => {
    if (found.has(title)) found.get(title)!.push(line);
    else found.set(title, [line]);
  };
  let below: string[] = [];
  for (let line = lines.length - 1; line >= 0; line--) {
    const title = lines[line]!.length > LONGEST_TITLE ? '' : withoutBlanks(lines[line]!);
    if (title !== '' && (headings.has(line) || !links.has(line))) {
      // Its number can stand above it, and what is set in another font below.
      for (let end = 0; end <= below.length; end++) add(title + below.slice(0, end).join(''), line);
    }
    if (lines[line] !== '') below = title === '' ? [] : [title, ...below].slice(0, MOST_LINES_BELOW);
  }
  return found;
}

const LONGEST_TITLE = 100;

/** Some programs take the whole text of a chapter for its title. */
export function isShortTitle(title: string): boolean {
  return title !== '' && title.length <= LONGEST_TITLE;
}

export function withShortTitle(entry: Entry, { lines, places }: Page): Entry {
  if (isShortTitle(entry.title)) return entry;
  const title = lineAt(lines, places.get(entry.place ?? '') ?? 0);
  return { ...entry, title: isShortTitle(title) ? title : '' };
}

/** A paragraph can begin with the blank line above it. */
function lineAt(lines: readonly string[], place: number): string {
  return lines[place] || lines[place + 1] || '';
}
