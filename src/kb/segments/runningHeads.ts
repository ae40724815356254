import { readTitle } from '../chunks/contents.ts';
import { isChapterHeading } from '../chunks/sections.ts';
import type { DocumentChapter } from '../parse/document.ts';

/**
 * A printed book repeats the titles of the chapter and the section at the head of its pages, often with the page's number.
 * Such a line opens no chapter: the text below it goes on with the last one.
 */
export function joinRunningHeads(chapters: readonly DocumentChapter[]): DocumentChapter[] {
  const joined: DocumentChapter[] = [];
  /** The titles of the part, the chapter and the section to which the text belongs. */
  const open: string[] = [];
  for (const { title, content } of chapters) {
    const { name, number, rank } = readTitle(title);
    const last = joined.at(-1);
    // The head can also carry the title of the book, or the number of the chapter alone.
    const key = number || name;
    if (last && open[rank] === key && isChapterHeading(title)) last.content += `\n${content}`;
    else {
      joined.push({ title, content });
      open.length = rank;
      open[rank] = key;
    }
  }
  return joined;
}
