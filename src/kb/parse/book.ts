import { isContentsHeading, isList } from '../chunks/contents.ts';
import { type Entry, findEntries, withShortTitle } from './bookEntries.ts';
import { type BookPage, sectionsOf, textOf } from './bookSections.ts';
import { isSection, joinSections } from './chapterTitles.ts';
import { checkLength, type ParsedDocument } from './document.ts';
import { firstHeadingText, readPage } from './htmlToText.ts';
import type { ListStyles } from './ListNumbers.ts';
import type { Page } from './PageWriter.ts';

export const PROTECTED_BOOK = '这本书有版权保护，读不出文字';

/** One place in a book's reading order. */
export interface SpineItem {
  /** Absent when the book names a file that it does not hold. */
  html?: string;
  /** Of the table of contents: those that lead here. */
  entries?: readonly Entry[];
  /** The book itself calls it its table of contents. */
  isContents?: boolean;
  listStyles?: ListStyles;
}

export async function readChapters(
  spine: AsyncIterable<SpineItem> | Iterable<SpineItem>,
): Promise<ParsedDocument> {
  const pages: BookPage[] = [];
  let waiting: readonly Entry[] = [];
  /** Of a chapter whose first page only lists its sections. */
  let opened: Entry | null = null;
  let position = 0;
  let length = 0;
  for await (const { html = '', entries = [], isContents = false, listStyles } of spine) {
    position++;
    const page = readPage(html, new Set(entries.flatMap(({ place }) => place || [])), listStyles);
    const [line] = page.lines;
    length += lettersIn(page.lines);
    checkLength(length);
    if (entries.length > 0) waiting = entries.map((entry) => withShortTitle(entry, page));
    if (line === undefined) continue;
    const isNamedSo = isContents || entries.some(({ title }) => isContentsHeading(title));
    const isSkipped = isContentsPage(page, isNamedSo);
    const { starts, rest } = isSkipped ? { rest: waiting } : findEntries(page, waiting);
    waiting = rest.map(({ title, level }) => ({ title, level }));
    if (opened && starts?.size === 0 && isSection(line)) starts.set(0, opened);
    opened = isSkipped && entries.length > 0 ? waiting[0]! : null;
    if (!starts) continue;
    const [rank = 0] = page.headings.values();
    const heading = starts.has(0) ? '' : firstHeadingText(html);
    pages.push({ lines: page.lines, heading, rank, position, starts });
  }
  const chapters = joinSections(sectionsOf(pages));
  return { text: chapters.map(({ content }) => content).join('\n\n'), chapters };
}

/** In lines. */
const SHORTEST_CONTENTS = 3;

/** A text can have a table of contents in it. */
function isContentsPage({ lines, links }: Page, isNamedSo: boolean): boolean {
  const linked = lettersIn(lines.filter((_, at) => links.has(at))) / lettersIn(lines);
  if (isNamedSo) return linked > 0.5 || isList(textOf(lines));
  return lines.length >= SHORTEST_CONTENTS && linked > 0.5 && (linked > 0.8 || isList(textOf(lines)));
}

function lettersIn(lines: readonly string[]): number {
  return lines.reduce((sum, { length }) => sum + length, 0);
}

/** What stands before it, as the book's title, is no text of the chapter. */
export function bodyOf(html: string): string {
  const start = html.search(/<body[\s>]/i);
  return start < 0 ? html : html.slice(start);
}
