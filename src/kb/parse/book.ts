import { isList } from '../chunks/contents.ts';
import { isChapterHeading, splitAtHeadings } from '../chunks/sections.ts';
import { LONGEST_CHAPTER } from './chapterTitles.ts';
import { checkLength, type DocumentChapter, type ParsedDocument } from './document.ts';
import { firstHeadingText, htmlToText } from './htmlToText.ts';

export const PROTECTED_BOOK = '这本书有版权保护，读不出文字';

/** One place in a book's reading order. */
export interface SpineItem {
  title?: string | undefined;
  /** Absent when the book names a chapter that it does not hold. */
  html?: string | undefined;
  /** The book itself calls it its table of contents. */
  isContents?: boolean;
}

export async function readChapters(
  spine: AsyncIterable<SpineItem> | Iterable<SpineItem>,
): Promise<ParsedDocument> {
  const chapters: DocumentChapter[] = [];
  let position = 0;
  let length = 0;
  for await (const { title, html = '', isContents = false } of spine) {
    position++;
    const content = htmlToText(html);
    length += content.length;
    checkLength(length);
    // It may stand in one file with a text.
    if (content === '' || (isContents && isList(content))) continue;
    chapters.push(...cutFile(title?.trim() || firstHeadingText(html) || `章节 ${position}`, content));
  }
  return { text: chapters.map(({ content }) => content).join('\n\n'), chapters };
}

/** Books that were made of a plain text stand in one or two files. */
function cutFile(title: string, content: string): DocumentChapter[] {
  if (content.length <= LONGEST_CHAPTER) return [{ title, content }];
  return splitAtHeadings(content).map((part) => {
    const [line = ''] = part.split('\n', 1);
    return { title: isChapterHeading(line) ? line.trim() : title, content: part.trim() };
  });
}

/** What stands before it, as the book's title, is no text of the chapter. */
export function bodyOf(html: string): string {
  const start = html.search(/<body[\s>]/i);
  return start < 0 ? html : html.slice(start);
}
