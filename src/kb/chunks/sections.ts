import { chaptersAmong } from '../parse/chapterTitles.ts';
import { type DocumentChapter, type ParsedDocument, placeTitle } from '../parse/document.ts';
import { findContents, isContentsHeading, readTitle, withoutLastContents } from './contents.ts';

export interface ChunkSection {
  headingPath: string;
  content: string;
}

export function selectSections({ text, chapters, titles }: ParsedDocument, fileType: string): ChunkSection[] {
  if (chapters && chapters.length > 0) return chapters.map(toSection).filter(({ content }) => content !== '');
  return fileType === 'md'
    ? splitMarkdownSections(text)
    : splitByChapterHeadings(text, titles).map(toSection);
}

function toSection({ title, content }: DocumentChapter): ChunkSection {
  return { headingPath: title.trim(), content: content.trim() };
}

export function splitMarkdownSections(text: string): ChunkSection[] {
  const sections: ChunkSection[] = [];
  const open: { level: number; title: string }[] = [];
  let lines: string[] = [];
  let inFence = false;
  const flush = () => {
    const content = lines.join('\n').trim();
    if (content !== '') sections.push({ headingPath: open.map(({ title }) => title).join(' > '), content });
    lines = [];
  };
  for (const line of linesOf(text)) {
    if (/^\s*(?:```|~~~)/.test(line)) inFence = !inFence;
    const heading = inFence ? null : readHeading(line);
    if (!heading) {
      lines.push(line);
      continue;
    }
    flush();
    while (open.length > 0 && open.at(-1)!.level >= heading.level) open.pop();
    open.push(heading);
  }
  flush();
  const whole = text.trim();
  return sections.length > 0 || whole === '' ? sections : [{ headingPath: '', content: whole }];
}

function readHeading(line: string): { level: number; title: string } | null {
  const marks = /^#{1,6}(?=\s)/.exec(line)?.[0];
  if (marks === undefined) return null;
  const title = line.slice(marks.length).trim();
  let end = title.length;
  while (title[end - 1] === '#') end--;
  return title === '' ? null : { level: marks.length, title: title.slice(0, end).trim() };
}

const UNNUMBERED_CHAPTER =
  /^(?:附\s*录|appendix\b|preface|前\s*言|引\s*言|introduction|(?:绪\s*论|导\s*论|序\s*言)(?!\p{L}))/iu;
const HEADING_LIMIT = 80;
/** A longer one is no paragraph, but a text without blank lines, as many Chinese books are. */
const LONGEST_PARAGRAPH = 10_000;

export function isChapterHeading(line: string): boolean {
  const heading = line.trim();
  if (heading.length >= HEADING_LIMIT || /[。．!?！？]$/.test(heading)) return false;
  return UNNUMBERED_CHAPTER.test(heading) || isContentsHeading(heading) || readTitle(heading).number !== '';
}

/** Only by itself: many other lines begin with this word. */
const INDEX = /^(?:索\s*引|index)$/i;

/**
 * Every paragraph before the first heading is a chapter by itself. `titles` are those that the document names as such. Its
 * own table of contents is left out: nobody learns from it, and all of it comes again.
 */
export function splitByChapterHeadings(text: string, titles: readonly string[] = []): DocumentChapter[] {
  const paragraphs = withoutLastContents(splitParagraphs(text).flatMap(splitLongParagraph));
  const contents = findContents(paragraphs);
  if (contents) paragraphs.splice(contents.start, contents.end - contents.start);
  const listed = chaptersAmong(contents?.titles ?? [], text.length).map(({ title }) => title);
  const isHeading = headingFinder(titles, listed);
  const chapters: { title: string; parts: string[] }[] = [];
  let hasHeading = false;
  for (const paragraph of paragraphs) {
    const [first = '', ...rest] = paragraph.split('\n').filter((line) => line.trim() !== '');
    if (!isCutSentence(first, rest[0]) && isHeading(first)) {
      chapters.push({ title: first.trim(), parts: [rest.join('\n')] });
      hasHeading = true;
    } else if (hasHeading) chapters.at(-1)!.parts.push(paragraph);
    else chapters.push({ title: placeTitle(chapters.length + 1), parts: [paragraph] });
  }
  return chapters.map(({ title, parts }) => ({ title, content: parts.join('\n\n').trim() }));
}

/** To be asked for each paragraph's first line, in reading order. */
function headingFinder(titles: readonly string[], listed: readonly string[]): (line: string) => boolean {
  const isNextTitle = titleFinder(titles.length > 0 ? titles : listed);
  const ranks = new Set(titles.map(readTitle).flatMap(({ number, rank }) => (number === '' ? [] : rank)));
  // A text whose sections are counted can quote a chapter of another.
  const isCounted = ({ number, rank }: ReturnType<typeof readTitle>) =>
    number !== '' && (rank === 0 || ranks.size === 0 || ranks.has(rank));
  let isInChapter = false;
  return (line) => {
    const isKnown = isChapterHeading(line);
    const isChapter = isNextTitle(line) || (isKnown && isCounted(readTitle(line)));
    // Who names his chapters calls each "Introduction" one that is, and each can open with a list of its sections.
    const isOther = isKnown && (!isInChapter || (titles.length === 0 && !isContentsHeading(line)));
    isInChapter ||= isChapter;
    return isChapter || isOther || INDEX.test(line.trim());
  };
}

const SHORTEST_WIDTH = 30;

/** In lines of a fixed width "Chapter 3 describes how the water" ends where the next word has no room. */
function isCutSentence(line: string, next = ''): boolean {
  return line.length > SHORTEST_WIDTH && next !== '' && line.length + next.search(/\s|$/) >= next.length;
}

/** So many may be spelled differently in the text before their order is lost. */
const TITLES_AHEAD = 3;

/** Only the next ones of the table of contents count: a short title also stands in pictures and indexes. */
function titleFinder(titles: readonly string[]): (line: string) => boolean {
  const ahead = titles
    .map((title) => title.trim().split('\n', 1)[0]!)
    // One of dots alone would fit any long paragraph.
    .filter((title) => !isContentsHeading(title) && /[\p{L}\p{N}]/u.test(readTitle(title).name));
  let next = 0;
  return (line) => {
    const { name, hasPage } = readTitle(line);
    const names = hasPage ? [] : [name, name.replace(/^[\d.]+/, '')];
    const at = ahead
      .slice(next, next + TITLES_AHEAD)
      .findIndex((title) => title === line.trim() || names.includes(readTitle(title).name));
    next += at + 1;
    return at >= 0;
  };
}

function splitLongParagraph(paragraph: string): string[] {
  return paragraph.length > LONGEST_PARAGRAPH ? splitAtHeadings(paragraph) : [paragraph];
}

/** Each part but the first begins with the heading of a chapter. */
export function splitAtHeadings(text: string): string[] {
  const parts: string[][] = [[]];
  for (const line of text.split('\n')) {
    if (isChapterHeading(line) && parts.at(-1)!.length > 0) parts.push([]);
    parts.at(-1)!.push(line);
  }
  return parts.map((lines) => lines.join('\n'));
}

/** At blank lines, and where a page begins. */
export function splitParagraphs(text: string): string[] {
  return linesOf(text)
    .join('\n')
    .split(/\n\s*\n|\f/)
    .filter((paragraph) => paragraph.trim() !== '');
}

/** Files from Windows end their lines with two characters. */
function linesOf(text: string): string[] {
  return text.split(/\r?\n/);
}
