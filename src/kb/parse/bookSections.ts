import { isChapterHeading, splitAtHeadings } from '../chunks/sections.ts';
import { type Entry, isShortTitle } from './bookEntries.ts';
import { isSection, LONGEST_CHAPTER, type Section } from './chapterTitles.ts';
import { isPlaceTitle, placeTitle } from './document.ts';

/** A file of a book. */
export interface BookPage {
  lines: readonly string[];
  /** The text of its first heading, where no entry begins with the file; else empty. */
  heading: string;
  /** Of its first heading, 1 for the highest; 0 without one. */
  rank: number;
  /** Among all files. */
  position: number;
  /** The entries of the table of contents that begin in it, by their lines. */
  starts: ReadonlyMap<number, Entry>;
}

type PageSection = Section & Pick<BookPage, 'rank'>;

/** Cuts the files of a book where its table of contents says. */
export function sectionsOf(pages: readonly BookPage[]): Section[] {
  const sections = joinNotes(pages.flatMap((page) => cutPage(page, pages.length === 1)));
  const listed = sections.filter(({ level }) => level !== undefined);
  return listed.length > 1
    ? placeUnlisted(sections)
    : sections.map(({ title, content }) => ({ title, content }));
}

/** Chapters that are called by their number alone are longer. */
const LONGEST_NOTE = 300;

/** Some tables of contents list each note by its number. */
function joinNotes(sections: readonly PageSection[]): PageSection[] {
  const joined: PageSection[] = [];
  for (const section of sections) {
    const last = joined.at(-1);
    if (last && !/\p{L}/u.test(section.title) && section.content.length < LONGEST_NOTE)
      last.content += `\n\n${section.content}`;
    else joined.push({ ...section });
  }
  return joined;
}

function cutPage({ lines, heading, rank, position, starts }: BookPage, isWholeBook: boolean): PageSection[] {
  const places = [...starts.keys()].sort((a, b) => a - b);
  const sections = places.map((place, at): PageSection => {
    const { title, level } = starts.get(place)!;
    const content = textOf(lines.slice(place, places[at + 1]));
    return { title: title || placeTitle(position), level, rank, content };
  });
  const before = textOf(lines.slice(0, places[0]));
  const title =
    isShortTitle(heading) && (starts.size === 0 || before.startsWith(heading))
      ? heading
      : placeTitle(position);
  return [{ title, rank, content: before }, ...sections]
    .filter(({ content }) => content !== '')
    .flatMap((section) => {
      // Books that were made of a plain text stand in one or two files.
      const isUncut = isWholeBook && section.level === undefined;
      return isUncut || section.content.length > LONGEST_CHAPTER ? cutAtHeadings(section) : section;
    });
}

export function textOf(lines: readonly string[]): string {
  return lines.join('\n').trim();
}

function cutAtHeadings({ title, level, rank, content }: PageSection): PageSection[] {
  return splitAtHeadings(content).map((part, at) => {
    const [line = ''] = part.split('\n', 1);
    const isNamed = isChapterHeading(line) && (at > 0 || level === undefined);
    return { ...(isNamed ? { title: line.trim() } : { title, level }), rank, content: part.trim() };
  });
}

/** It goes on with what the table of contents names before it, unless it has a heading as high as that. */
function placeUnlisted(sections: readonly PageSection[]): Section[] {
  const highest = sections.reduce(
    (first, { level = first }) => Math.min(first, level),
    Number.POSITIVE_INFINITY,
  );
  const placed: Section[] = [];
  let chapter = { level: highest, rank: 0 };
  for (const { level, rank, ...section } of sections) {
    const last = placed.at(-1);
    if (last && level === undefined && isPlaceTitle(section.title)) {
      last.content += `\n\n${section.content}`;
      continue;
    }
    const isLower = isSection(section.title) || (chapter.rank > 0 && rank > chapter.rank);
    if (level === undefined && isLower) placed.push({ ...section, level: chapter.level + 1 });
    else {
      chapter = { level: level ?? highest, rank };
      placed.push({ ...section, level: chapter.level });
    }
  }
  return placed;
}
