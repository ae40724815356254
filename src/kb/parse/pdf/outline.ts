import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isContentsHeading, isTitle, readTitle, withoutBlanks } from '../../chunks/contents.ts';
import { type Heading, longChaptersAmong } from '../chapterTitles.ts';
import { headingsByLook } from '../headingsByLook.ts';
import type { PdfParagraph } from './paragraphs.ts';

type Entry = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number];

interface Chapter extends Heading {
  dest: Entry['dest'];
}

/**
 * What the file itself lists as its chapters, or else prints as such. The titles are those that stand in the text, where each
 * becomes one paragraph.
 */
export async function readChapterTitles(
  pdf: PDFDocumentProxy,
  all: PdfParagraph[],
  areSlides: boolean,
): Promise<string[]> {
  // Programs hold no headings.
  const paragraphs = all.filter(({ text }) => !text.startsWith('```'));
  const outline = (await pdf.getOutline().catch(() => null)) ?? [];
  const textLength = all.reduce((sum, { text }) => sum + text.length, 0);
  if (outline.length === 0)
    return longChaptersAmong(headingsByLook(paragraphs), textLength).map(({ title }) => title);
  const chapters = longChaptersAmong(flatten(outline, 1), textLength);
  if (areSlides) {
    removeAgendas(all, chapters);
    await nameSections(pdf, all, chapters);
    return chapters.map(({ title }) => title);
  }
  const titles: string[] = [];
  for (const { title, dest } of chapters) {
    const heading = await findHeading(pdf, dest, paragraphs, title).catch(() => undefined);
    if (heading) joinHeading(all, all.indexOf(heading), title);
    titles.push(heading?.text ?? title);
  }
  return titles;
}

function flatten(entries: readonly Entry[], level: number): Chapter[] {
  return entries.flatMap(({ title, dest, items }) => [{ title, level, dest }, ...flatten(items, level + 1)]);
}

/** Talks list their sections again before each of them, or beside each slide. None begins there. */
function removeAgendas(all: PdfParagraph[], sections: readonly Chapter[]): void {
  const nameOf = (title: string) => lettersOf(title).replace(/^[\d.]+(?=\p{L})/u, '');
  const names = new Set(sections.map(({ title }) => nameOf(title)));
  const isListed = ({ text }: PdfParagraph) => names.has(nameOf(text)) || isContentsHeading(text);
  const counts = new Map<number, number>();
  for (const { page } of all.filter(isListed)) counts.set(page, (counts.get(page) ?? 0) + 1);
  for (let at = all.length - 1; at >= 0; at--)
    if (isListed(all[at]!) && counts.get(all[at]!.page)! > Math.max(1, names.size / 2)) all.splice(at, 1);
}

/** The first slide of a section mostly has a title of its own. */
async function nameSections(
  pdf: PDFDocumentProxy,
  all: PdfParagraph[],
  sections: readonly Chapter[],
): Promise<void> {
  for (const { title, dest } of sections.toReversed()) {
    const place = await findPlace(pdf, dest).catch(() => null);
    const start = place ? all.findIndex(({ page }) => page >= place.page) : -1;
    const first = all[start];
    if (first && !endsWith([first], title)) all.splice(start, 0, { ...first, text: title });
  }
}

/** Where an entry leads: the number of the page, and how high on it. */
async function findPlace(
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

function lettersOf(text: string): string {
  return withoutBlanks(text).toLowerCase();
}
