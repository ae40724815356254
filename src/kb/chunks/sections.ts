import type { DocumentChapter, ParsedDocument } from '../parse/document.ts';

export interface ChunkSection {
  headingPath: string;
  content: string;
}

export function selectSections({ text, chapters }: ParsedDocument, fileType: string): ChunkSection[] {
  if (chapters && chapters.length > 0) return chapters.map(toSection).filter(({ content }) => content !== '');
  return fileType === 'md' ? splitMarkdownSections(text) : splitByChapterHeadings(text).map(toSection);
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

const CHAPTER_HEADING =
  /^(?:第[一二三四五六七八九十百千万0-9]+[章节回卷部篇]|chapter\s+[0-9]|附录|preface|前言|引言|introduction|contents|目录)/i;
const HEADING_LIMIT = 80;
/** A longer one is no paragraph, but a text without blank lines, as many Chinese books are. */
const LONGEST_PARAGRAPH = 10_000;

export function isChapterHeading(line: string): boolean {
  const heading = line.trim();
  return heading.length < HEADING_LIMIT && CHAPTER_HEADING.test(heading) && !/[。．!?！？]$/.test(heading);
}

/** Every paragraph before the first heading is a chapter by itself. */
export function splitByChapterHeadings(text: string): DocumentChapter[] {
  const chapters: { title: string; parts: string[] }[] = [];
  let hasHeading = false;
  for (const paragraph of splitParagraphs(text).flatMap(splitLongParagraph)) {
    const [first = '', ...rest] = paragraph.split('\n').filter((line) => line.trim() !== '');
    if (isChapterHeading(first)) {
      chapters.push({ title: first.trim(), parts: [rest.join('\n')] });
      hasHeading = true;
    } else if (hasHeading) chapters.at(-1)!.parts.push(paragraph);
    else chapters.push({ title: `章节 ${chapters.length + 1}`, parts: [paragraph] });
  }
  return chapters.map(({ title, parts }) => ({ title, content: parts.join('\n\n').trim() }));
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

/** At blank lines. */
export function splitParagraphs(text: string): string[] {
  return linesOf(text)
    .join('\n')
    .split(/\n\s*\n/)
    .filter((paragraph) => paragraph.trim() !== '');
}

/** Files from Windows end their lines with two characters. */
function linesOf(text: string): string[] {
  return text.split(/\r?\n/);
}
