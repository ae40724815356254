import { isSubsection, isTitle } from '../chunks/contents.ts';
import type { Heading } from './chapterTitles.ts';

export interface PrintedParagraph {
  text: string;
  /** Of its letters. Bold ones count as larger. */
  size: number;
}

/** Many documents name no heading as such: it only stands out from the text, and has a number like "3.1" when it is lower. */
export function headingsByLook(paragraphs: readonly PrintedParagraph[]): Heading[] {
  const lengths = new Map<number, number>();
  for (const { text, size } of paragraphs) lengths.set(size, (lengths.get(size) ?? 0) + text.length);
  const [usual] = [...lengths].reduce((longest, each) => (each[1] > longest[1] ? each : longest), [0, 0]);
  const headings = paragraphs
    .filter(({ text, size }) => size > 1.1 * usual && isTitle(text) && /\p{L}{2}/u.test(text))
    .map(({ text, size }) => ({ title: text, level: isSubsection(text) ? 0 : -size }));
  // The largest is the title of the document. Another size that comes once makes no chapters, but names its author.
  const levels = headings.map(({ level }) => level).sort((a, b) => a - b);
  const ofChapters = new Set(levels.filter((level, at) => at === 0 || level === levels[at + 1]));
  return headings.filter(({ level }) => ofChapters.has(level));
}
