/** Cuts a document into the segments of a course: its chapters, as their author has set them. */
import { documentTitle } from '../kb/chunks/chunkDocument.ts';
import { isChapterHeading, splitByChapterHeadings, splitParagraphs } from '../kb/chunks/sections.ts';
import type { DocumentChapter, ParsedDocument } from '../kb/parse/document.ts';
import { joinRunningHeads } from './runningHeads.ts';

/** Without the blank lines between its paragraphs. */
const SEGMENT_MAX_CHARS = 80_000;
/** Shorter ones are page numbers and the like. */
const PART_MIN_CHARS = 20;

export function cutIntoSegments(
  { text, chapters }: ParsedDocument,
  fileType: string,
  filename: string,
): DocumentChapter[] {
  const found = chapters && chapters.length > 0 ? chapters : findChapters(text, fileType);
  return (found ?? wholeDocument(text, documentTitle(filename))).flatMap(splitLongSegment);
}

/** Null for a text that has none. Markdown stays whole: its headings mark sections of a few lines. */
function findChapters(text: string, fileType: string): DocumentChapter[] | null {
  if (fileType === 'md') return null;
  const found = splitByChapterHeadings(text);
  return found.some(({ title }) => isChapterHeading(title)) ? joinRunningHeads(found) : null;
}

function wholeDocument(text: string, title: string): DocumentChapter[] {
  const heading = /^#\s+(\S.*)/m.exec(text)?.[1]?.trim();
  return [{ title: title || heading || '正文', content: text }];
}

/** The parts after the first are numbered. */
function splitLongSegment({ title, content }: DocumentChapter): DocumentChapter[] {
  return packParagraphs(content)
    .map((part) => part.trim())
    .filter((part) => part.length >= PART_MIN_CHARS)
    .map((part, index) => ({ title: index === 0 ? title : `${title}（${index + 1}）`, content: part }));
}

function packParagraphs(content: string): string[] {
  if (content.length <= SEGMENT_MAX_CHARS) return [content];
  const parts: string[][] = [];
  let size = 0;
  for (const paragraph of splitParagraphs(content).flatMap(linesOfHugeParagraph)) {
    size += paragraph.length;
    if (parts.length === 0 || size > SEGMENT_MAX_CHARS) {
      parts.push([paragraph]);
      size = paragraph.length;
    } else parts.at(-1)!.push(paragraph);
  }
  return parts.map((paragraphs) => paragraphs.join('\n\n'));
}

/** Many plain texts set no blank line between their paragraphs. */
function linesOfHugeParagraph(paragraph: string): string[] {
  return paragraph.length > SEGMENT_MAX_CHARS ? paragraph.split('\n') : [paragraph];
}
