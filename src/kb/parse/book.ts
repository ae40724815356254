import { isList } from '../chunks/contents.ts';
import { isChapterHeading, splitAtHeadings } from '../chunks/sections.ts';
import { LONGEST_CHAPTER } from './chapterTitles.ts';
import { checkLength, type DocumentChapter, type ParsedDocument, placeTitle } from './document.ts';
import { firstHeadingText, htmlToText } from './htmlToText.ts';

export const PROTECTED_BOOK = '这本书有版权保护，读不出文字';

/** What the book's table of contents says of a text. */
export interface SpineSection {
  title?: string | undefined;
  level?: number | undefined;
  /** Absent when the book names a chapter that it does not hold. */
  html?: string | undefined;
}

/** One place in a book's reading order. */
export interface SpineItem extends SpineSection {
  /** The book itself calls it its table of contents. */
  isContents?: boolean;
  /** The same text, when the table of contents has several entries for it. */
  sections?: SpineSection[];
}

export async function readChapters(
  spine: AsyncIterable<SpineItem> | Iterable<SpineItem>,
): Promise<ParsedDocument> {
  const files: DocumentChapter[] = [];
  let position = 0;
  let length = 0;
  for await (const item of spine) {
    position++;
    const file = readPlace(item, position);
    length += file.content.length;
    checkLength(length);
    // It may stand in one file with a text.
    if (file.content === '' || (item.isContents && isList(file.content))) continue;
    const sections = (item.sections ?? []).map((section) => readPlace(section, position));
    files.push({
      ...file,
      ...(sections.length > 0 && { sections: sections.filter(({ content }) => content !== '') }),
    });
  }
  // Books that were made of a plain text stand in one or two files.
  const isWhole = ({ content }: DocumentChapter) => files.length === 1 || content.length > LONGEST_CHAPTER;
  const chapters = files.flatMap((file) => (isWhole(file) ? (file.sections ?? cutAtHeadings(file)) : file));
  return { text: chapters.map(({ content }) => content).join('\n\n'), chapters };
}

function readPlace({ title, level, html = '' }: SpineSection, position: number): DocumentChapter {
  const name = title?.trim() || firstHeadingText(html) || placeTitle(position);
  return { title: name, content: htmlToText(html), ...(level !== undefined && { level }) };
}

function cutAtHeadings({ title, content }: DocumentChapter): DocumentChapter[] {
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
