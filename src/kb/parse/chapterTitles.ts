import { isSubsection, readTitle } from '../chunks/contents.ts';
import { type DocumentChapter, isPlaceTitle, lengthOf, withTitle } from './document.ts';

export interface Heading {
  title: string;
  /** The lowest number is the highest. */
  level: number;
}

/** A longer text is hardly one chapter. */
export const LONGEST_CHAPTER = 50_000;

/**
 * Which of a document's headings are those of its chapters: the highest that cut the text into pieces of a sound size. Above
 * them may stand its title and its parts.
 */
export function chaptersAmong<Each extends Heading>(headings: readonly Each[], textLength: number): Each[] {
  const level = chapterLevel(headings, textLength);
  return headings.filter((heading) => heading.level <= level);
}

/** Shorter pieces are no chapters, but the pages of a talk, or words that stand out. */
const SHORTEST_CHAPTER = 1000;

/** For headings that may be none. */
export function longChaptersAmong<Each extends Heading>(
  headings: readonly Each[],
  textLength: number,
): Each[] {
  const chapters = chaptersAmong(headings, textLength);
  return chapters.length * SHORTEST_CHAPTER > textLength ? [] : chapters;
}

function chapterLevel(headings: readonly Heading[], textLength: number): number {
  const fewest = Math.max(2, textLength / LONGEST_CHAPTER);
  const levels = [...new Set(headings.map(({ level }) => level))].sort((a, b) => a - b);
  // Some files list parts and chapters on one level.
  const holdsChapters = (part: Heading) =>
    readTitle(part.title).rank === 0 &&
    headings.some(({ title, level }) => level > part.level && !isSection(title));
  const isOfChapters = (lowest: number) =>
    headings.filter(({ level }) => level <= lowest).length >= fewest &&
    !headings.some((heading) => heading.level === lowest && holdsChapters(heading));
  return levels.find(isOfChapters) ?? levels.at(-1) ?? 0;
}

/** Its number says that it belongs to a chapter: "3.1", "第二节". */
export function isSection(title: string): boolean {
  return isSubsection(title) || readTitle(title).rank === 2;
}

/** Of a document, as its headings cut it. */
export interface Section extends DocumentChapter {
  /** In the book's table of contents, where it stands there: the lowest number is the highest. */
  level?: number;
}

/** Many documents list or keep each section by itself. Their levels and numbers tell to which chapter it belongs. */
export function joinSections(all: readonly Section[]): DocumentChapter[] {
  const hasChapters = countsChapters(all);
  const sections = all.map(({ level = 0, ...section }) => ({
    ...section,
    level: level + ((hasChapters ? isSection(section.title) : isSubsection(section.title)) ? 0.5 : 0),
  }));
  const named = sections.filter(({ title }) => !isPlaceTitle(title));
  const lowest = chapterLevel(named, lengthOf(sections));
  const chapters: DocumentChapter[] = [];
  const open: Heading[] = [];
  /** Texts list it on one level with its chapters. */
  let part: string | undefined;
  for (const { level, ...section } of sections) {
    while (open.length > 0 && open.at(-1)!.level >= level) open.pop();
    const last = chapters.at(-1);
    const isPart = readTitle(section.title).rank === 0;
    if (last && level > lowest) last.content += `\n\n${withTitle(section)}`;
    else chapters.push({ ...section, within: open.at(-1)?.title ?? (isPart ? undefined : part) });
    if (isPart) part = section.title;
    open.push({ title: section.title, level });
  }
  return chapters;
}

/** Where no chapters have numbers, "第二节" can be one. It can't be when it comes again. */
function countsChapters(sections: readonly Section[]): boolean {
  const numbers = sections.map(({ title }) => readTitle(title)).filter(({ rank }) => rank === 2);
  const isChapter = ({ title }: Section) => /章|chapter/.test(readTitle(title).number);
  return new Set(numbers.map(({ number }) => number)).size < numbers.length || sections.some(isChapter);
}
