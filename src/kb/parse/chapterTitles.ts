import { isSubsection, readTitle } from '../chunks/contents.ts';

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

export function chapterLevel(headings: readonly Heading[], textLength: number): number {
  const fewest = Math.max(2, textLength / LONGEST_CHAPTER);
  const levels = [...new Set(headings.map(({ level }) => level))].sort((a, b) => a - b);
  // Some files list parts and chapters on one level.
  const holdsChapters = (part: Heading) =>
    readTitle(part.title).rank === 0 &&
    headings.some(({ title, level }) => level > part.level && !isSubsection(title));
  const isOfChapters = (lowest: number) =>
    headings.filter(({ level }) => level <= lowest).length >= fewest &&
    !headings.some((heading) => heading.level === lowest && holdsChapters(heading));
  return levels.find(isOfChapters) ?? levels.at(-1) ?? 0;
}
