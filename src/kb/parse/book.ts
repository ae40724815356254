import { log } from '../../shared/log.ts';
import { isChapterHeading, splitAtHeadings } from '../chunks/sections.ts';
import type { DocumentChapter, ParsedDocument } from './document.ts';
import { firstHeadingText, htmlToText } from './htmlToText.ts';

export const PROTECTED_BOOK = '这本书有版权保护，读不出文字';

/** One place in a book's reading order. */
export interface SpineItem {
  title?: string | undefined;
  /** Absent when the book names a chapter that it does not hold. */
  html?: string | undefined;
}

export async function readChapters(
  kind: 'EPUB' | 'MOBI',
  spine: AsyncIterable<SpineItem> | Iterable<SpineItem>,
): Promise<ParsedDocument> {
  const chapters: DocumentChapter[] = [];
  let position = 0;
  for await (const { title, html = '' } of spine) {
    position++;
    const content = htmlToText(html);
    if (content === '') continue;
    chapters.push(...cutFile(title?.trim() || firstHeadingText(html) || `章节 ${position}`, content));
  }
  if (chapters.length > 0) return { text: chapters.map(({ content }) => content).join('\n\n'), chapters };
  log.warn(`[DocumentParser] ${kind} text extraction yielded no content`);
  return { text: `[${kind} file - text extraction limited]` };
}

/** What is longer is hardly one chapter: books that were made of a plain text stand in one or two files. */
const LONGEST_CHAPTER = 50_000;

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
