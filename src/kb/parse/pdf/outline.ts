import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isTitle, readTitle, withoutBlanks } from '../../chunks/contents.ts';
import { type Heading, longChaptersAmong } from '../chapterTitles.ts';
import { headingsByLook } from '../headingsByLook.ts';
import type { PdfParagraph } from './paragraphs.ts';

type Entry = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number];

export interface Chapter extends Heading {
  dest: Entry['dest'];
}

/**
 * What the file itself lists as its chapters, or else prints as such. The titles are those that stand in the text, where each
 * becomes one paragraph.
 */
export async function readChapterTitles(pdf: PDFDocumentProxy, all: PdfParagraph[]): Promise<string[]> {
  // Programs hold no headings.
  const paragraphs = all.filter(({ text }) => !text.startsWith('```'));
  const outline = await readOutline(pdf);
  const textLength = lengthOf(all);
  if (outline.length === 0)
    return longChaptersAmong(headingsByLook(paragraphs), textLength).map(({ title }) => title);
  const titles: string[] = [];
  for (const { title, dest } of longChaptersAmong(outline, textLength)) {
    const heading = await findHeading(pdf, dest, paragraphs, title).catch(() => undefined);
    if (heading) joinHeading(all, all.indexOf(heading), title);
    titles.push(heading?.text ?? title);
  }
  return titles;
}

export async function readOutline(pdf: PDFDocumentProxy): Promise<Chapter[]> {
  return flatten((await pdf.getOutline().catch(() => null)) ?? [], 1);
}

function flatten(entries: readonly Entry[], level: number): Chapter[] {
  return entries.flatMap(({ title, dest, items }) => [{ title, level, dest }, ...flatten(items, level + 1)]);
}

export function lengthOf(paragraphs: readonly PdfParagraph[]): number {
  return paragraphs.reduce((sum, { text }) => sum + text.length, 0);
}

/** Where an entry leads: the number of the page, and how high on it. */
export async function findPlace(
  pdf: PDFDocumentProxy,
  dest: Entry['dest'],
): Promise<{ page: number; top: number } | null> {
  const place = typeof dest === 'string' ? await pdf.getDestination(dest) : dest;
  if (!place) return null;
  const page = typeof place[0] === 'number' ? place[0] : await pdf.getPageIndex(place[0]);
  const top = { XYZ: place[3], FitH: place[2] }[place[1].name as string] ?? Number.POSITIVE_INFINITY;
  return { page: page + 1, top };
}

/** Below the place to which an entry leads: the first line, unless its title stands in another column. */
async function findHeading(
  pdf: PDFDocumentProxy,
  dest: Entry['dest'],
  paragraphs: readonly PdfParagraph[],
  title: string,
): Promise<PdfParagraph | undefined> {
  const place = await findPlace(pdf, dest);
  const below = paragraphs
    .filter(({ page, base, text }) => page === place?.page && base < place.top && /\p{L}/u.test(text))
    .toSorted((a, b) => b.base - a.base);
  const [first] = below;
  const isNamed = first && endOfTitle(paragraphs, paragraphs.indexOf(first), title) >= 0;
  const named = below.find((line) => canBeHeading(line) && endsWith([line], title));
  const heading = isNamed ? first : (named ?? first);
  return heading && isTitle(heading.text) ? heading : undefined;
}

const MOST_HEADING_LINES = 5;

/** The last line of a title that begins at `start`, counted from there; -1 when none does. */
function endOfTitle(paragraphs: readonly PdfParagraph[], start: number, title: string): number {
  const lines = paragraphs.slice(start, start + MOST_HEADING_LINES);
  const end = lines.findIndex((_, at) => endsWith(lines.slice(0, at + 1), title));
  const isOfHeading = (line: PdfParagraph, at: number) =>
    canBeHeading(line) && line.base > lines[at + 1]!.base;
  return lines.slice(0, Math.max(0, end)).every(isOfHeading) ? end : -1;
}

/** Items begin with marks. */
function canBeHeading({ text }: PdfParagraph): boolean {
  return isTitle(text) && /^[\p{L}\p{N}]/u.test(text);
}

function endsWith(lines: readonly PdfParagraph[], title: string): boolean {
  return lettersOf(lines.map(({ text }) => text).join('')).endsWith(lettersOf(title));
}

/** Many books print "CHAPTER", "ONE" and a title in capitals, each by itself. Only the title says what the chapter is about. */
function joinHeading(paragraphs: PdfParagraph[], start: number, title: string): void {
  const heading = paragraphs[start]!;
  const end = endOfTitle(paragraphs, start, title);
  if (end < 1 || readTitle(heading.text).number !== '') return;
  heading.text = title;
  paragraphs.splice(start + 1, end);
}

export function lettersOf(text: string): string {
  return withoutBlanks(text).toLowerCase();
}
