import { isChapterHeading } from '../kb/chunks/sections.ts';
import type { DocumentChapter } from '../kb/parse/document.ts';

/**
 * A printed book repeats the titles of the chapter and the section at the head of its pages, often with the page's number.
 * Such a line opens no chapter: the text below it goes on with the last one.
 */
export function joinRunningHeads(chapters: readonly DocumentChapter[]): DocumentChapter[] {
  const joined: DocumentChapter[] = [];
  /** The titles of the part, the chapter and the section to which the text belongs. */
  const open: string[] = [];
  for (const { title, content } of chapters) {
    const { rank, name } = readHeading(title);
    const last = joined.at(-1);
    if (last && open[rank] === name && isChapterHeading(title)) last.content += `\n${content}`;
    else {
      joined.push({ title, content });
      open.length = rank;
      open[rank] = name;
    }
  }
  return joined;
}

/** What names a chapter, also when that ends in a number of its own, such as "Chapter 3". */
const LABEL = /^(?:第[^章节回卷部篇]+([章节回卷部篇])|(?:chapter|附录)\s*\S+|\S+)/i;
const RANKS: Record<string, number> = { 部: 0, 篇: 0, 卷: 0, 节: 2 };

function readHeading(title: string): { rank: number; name: string } {
  const [label, unit = ''] = LABEL.exec(title)!;
  const rest = title.slice(label.length).replace(/(?<![\s.…·])[\s.…·]*\d*$/, '');
  return { rank: RANKS[unit] ?? 1, name: label + rest };
}
