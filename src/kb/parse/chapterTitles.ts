export interface Heading {
  title: string;
  /** 1 for the highest. */
  level: number;
}

/** A longer text is hardly one chapter. */
export const LONGEST_CHAPTER = 50_000;

/**
 * Which of a document's headings are those of its chapters: the highest that cut the text into pieces of a sound size. Above
 * them may stand its title and its parts.
 */
export function chapterTitles(headings: readonly Heading[], textLength: number): string[] {
  const fewest = Math.max(2, textLength / LONGEST_CHAPTER);
  const levels = [...new Set(headings.map(({ level }) => level))].sort((a, b) => a - b);
  const upTo = (lowest: number) => headings.filter(({ level }) => level <= lowest);
  const level = levels.find((lowest) => upTo(lowest).length >= fewest) ?? levels.at(-1) ?? 0;
  return upTo(level).map(({ title }) => title);
}
