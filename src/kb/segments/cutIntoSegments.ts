/** Cuts a document into the segments of a course: its chapters, as their author has set them. */
import { documentTitle } from '../chunks/chunkDocument.ts';
import { isTitle, readTitle } from '../chunks/contents.ts';
import { isChapterHeading, splitByChapterHeadings, splitParagraphs } from '../chunks/sections.ts';
import { joinSections } from '../parse/chapterTitles.ts';
import { type DocumentChapter, isPlaceTitle, type ParsedDocument } from '../parse/document.ts';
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
  // Of all PDF files only talks come in chapters.
  const isTalk = fileType === 'pdf' && !!document.chapters?.length;
  return joinSlightChapters(findChapters(document, fileType), isTalk)
    .map((chapter, _, all) => ({ title: fullTitle(chapter, all) || title, content: chapter.content }))
    .flatMap(splitLongSegment);
}

/** "第二节" says little without its chapter, nor does a title that each chapter has. */
function fullTitle({ title, within }: DocumentChapter, all: readonly DocumentChapter[]): string {
  if (within === undefined) return title;
  const isClear = readTitle(title).rank !== 2 && all.filter((other) => other.title === title).length === 1;
  return isClear ? title : `${within} · ${title}`;
}

/** Text without a chapter has no title. Markdown stays whole: its headings mark sections of a few lines. */
function findChapters({ text, chapters, titles }: ParsedDocument, fileType: string): DocumentChapter[] {
  if (chapters && chapters.length > 0) return withoutPlace(chapters);
  if (fileType === 'md') return [{ title: '', content: text.trim() }];
  const found = withFullTitles(joinRunningHeads(splitByChapterHeadings(text, titles)));
  // Each paragraph that stands before the first heading came as a chapter by itself.
  const first = found.findIndex(({ title }) => !isPlaceTitle(title));
  const opening = found.slice(0, first < 0 ? found.length : first).map(({ content }) => content);
  const named = joinSections(found.slice(opening.length));
  return opening.length > 0 ? [{ title: '', content: opening.join('\n\n') }, ...named] : named;
}

/** Where others have names, what stands before them has none either. */
function withoutPlace([first, ...others]: readonly DocumentChapter[]): DocumentChapter[] {
  const isOpening = isPlaceTitle(first!.title) && others.some(({ title }) => !isPlaceTitle(title));
  return [isOpening ? { ...first!, title: '' } : first!, ...others];
}

/** Many books set the number of a chapter on a line of its own, above its title. */
function withFullTitles(chapters: readonly DocumentChapter[]): DocumentChapter[] {
  return chapters.flatMap((chapter, at) => {
    const next = chapters[at + 1];
    const above = chapters[at - 1];
    if (next && isNumberOf(next, chapter)) return [];
    if (above && isNumberOf(chapter, above)) return { ...chapter, title: `${above.title} ${chapter.title}` };
    const [first = '', ...rest] = splitParagraphs(chapter.content);
    if (!isNumberAlone(chapter) || rest.length === 0 || !isTitle(first) || first.includes('\n'))
      return chapter;
    return { title: `${chapter.title} ${first.trim()}`, content: rest.join('\n\n') };
  });
}

function isNumberOf(chapter: DocumentChapter, above: DocumentChapter): boolean {
  return isNumberAlone(above) && above.content === '' && !isChapterHeading(chapter.title);
}

function isNumberAlone({ title }: DocumentChapter): boolean {
  const { name, number } = readTitle(title);
  return number !== '' && name.length <= number.length + 1;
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
  const parts: string[][] = [[]];
  let size = 0;
  for (const paragraph of joinPrograms(splitParagraphs(content)).flatMap(piecesOfHugeParagraph)) {
    if (size > 0 && size + paragraph.length > SEGMENT_MAX_CHARS) {
      const next = cutOffLastSection(parts.at(-1)!);
      parts.push(next);
      size = next.join('').length;
    }
    parts.at(-1)!.push(paragraph);
    size += paragraph.length;
  }
  if (size < SHORTEST_LESSON) parts.at(-2)!.push(...parts.pop()!);
  return parts.map((paragraphs) => paragraphs.join('\n\n'));
}

/** A longer one has lost its end. */
const LONGEST_PROGRAM = 20_000;

/** Blank lines in a program end no paragraph: between two parts it would turn all text below it into a program. */
function joinPrograms(paragraphs: readonly string[]): string[] {
  const joined: string[] = [];
  let isOpen = false;
  for (const paragraph of paragraphs) {
    if (isOpen && joined.at(-1)!.length < LONGEST_PROGRAM) joined.push(`${joined.pop()}\n\n${paragraph}`);
    else joined.push(paragraph);
    if ((paragraph.match(/^\s*```/gm)?.length ?? 0) % 2 === 1) isOpen = !isOpen;
  }
  return joined;
}

/** Takes the section that goes on in the next part, under the highest Markdown heading that leaves at least half. */
function cutOffLastSection(paragraphs: string[]): string[] {
  const starts = ['# ', '## ', '### '].map((mark) =>
    paragraphs.findLastIndex((each) => each.startsWith(mark)),
  );
  const start = starts.find((at) => at > paragraphs.length / 2);
  return start === undefined ? [] : paragraphs.splice(start);
}

/** Many plain texts set no blank line between their paragraphs, and some no line break at all. */
function piecesOfHugeParagraph(paragraph: string): string[] {
  if (paragraph.length <= SEGMENT_MAX_CHARS) return [paragraph];
  return paragraph
    .split('\n')
    .flatMap((line) => line.match(/.{1,20000}(?:[。！？.!?]|$)|.{1,20000}/gu) ?? []);
}
