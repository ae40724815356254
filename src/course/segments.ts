/** Cuts a document into the segments of a course: its chapters, as their author has set them. */
import { documentTitle } from '../kb/chunks/chunkDocument.ts';
import { isTitle } from '../kb/chunks/contents.ts';
import { splitByChapterHeadings, splitParagraphs } from '../kb/chunks/sections.ts';
import type { DocumentChapter, ParsedDocument } from '../kb/parse/document.ts';
import { joinSlightChapters, SHORTEST_LESSON } from './frontMatter.ts';
import { joinRunningHeads } from './runningHeads.ts';

/** Without the blank lines between its paragraphs. */
const SEGMENT_MAX_CHARS = 80_000;

export function cutIntoSegments(
  document: ParsedDocument,
  fileType: string,
  filename: string,
): DocumentChapter[] {
  const title = documentTitle(filename) || /^#\s+(\S.*)/m.exec(document.text)?.[1]?.trim() || '正文';
  return joinSlightChapters(findChapters(document, fileType))
    .map((chapter) => (chapter.title === '' ? { ...chapter, title } : chapter))
    .flatMap(splitLongSegment);
}

/** Text without a chapter has no title. Markdown stays whole: its headings mark sections of a few lines. */
function findChapters({ text, chapters, titles }: ParsedDocument, fileType: string): DocumentChapter[] {
  if (chapters && chapters.length > 0) return [...chapters];
  if (fileType === 'md') return [{ title: '', content: text.trim() }];
  const found = joinRunningHeads(splitByChapterHeadings(text, titles)).map(withFullTitle);
  // Each paragraph that stands before the first heading came as a chapter by itself.
  const first = found.findIndex(({ title }, at) => title !== `章节 ${at + 1}`);
  const opening = found.slice(0, first < 0 ? found.length : first).map(({ content }) => content);
  const named = found.slice(opening.length);
  return opening.length > 0 ? [{ title: '', content: opening.join('\n\n') }, ...named] : named;
}

const BARE_NUMBER = /^(?:第\s*\S+\s*章|chapter\s+\d+)$/i;

/** Many books set the number of a chapter on a line of its own, above its title. */
function withFullTitle(chapter: DocumentChapter): DocumentChapter {
  const [first = '', ...rest] = splitParagraphs(chapter.content);
  if (!BARE_NUMBER.test(chapter.title) || rest.length === 0 || !isTitle(first) || first.includes('\n'))
    return chapter;
  return { title: `${chapter.title} ${first.trim()}`, content: rest.join('\n\n') };
}

/** The parts after the first are numbered. */
function splitLongSegment({ title, content }: DocumentChapter): DocumentChapter[] {
  return packParagraphs(content).map((part, index) => ({
    title: index === 0 ? title : `${title}（${index + 1}）`,
    content: part.trim(),
  }));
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
  if (size < SHORTEST_LESSON) parts.at(-2)!.push(...parts.pop()!);
  return parts.map((paragraphs) => paragraphs.join('\n\n'));
}

/** Many plain texts set no blank line between their paragraphs. */
function linesOfHugeParagraph(paragraph: string): string[] {
  return paragraph.length > SEGMENT_MAX_CHARS ? paragraph.split('\n') : [paragraph];
}
