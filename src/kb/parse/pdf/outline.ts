import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isContentsHeading, isTitle, readTitle, withoutBlanks } from '../../chunks/contents.ts';
import { chaptersAmong, type Heading, longChaptersAmong } from '../chapterTitles.ts';
import type { DocumentChapter } from '../document.ts';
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

/** Landscape pages that hold more are those of a book. */
const LONGEST_SLIDE = 700;

interface Section {
  title: string;
  /** Of its first slide, which mostly has a title of its own. */
  page: number;
}

/** Of a talk, as it lists them itself. */
export async function readSections(
  pdf: PDFDocumentProxy,
  all: readonly PdfParagraph[],
): Promise<DocumentChapter[]> {
  const slideCount = new Set(all.map(({ page }) => page)).size;
  if (lengthOf(all) > LONGEST_SLIDE * slideCount) return [];
  const listed = chaptersAmong(await readOutline(pdf), lengthOf(all));
  // Some files list each slide.
  const hasSections = listed.length > 0 && 2 * listed.length <= slideCount;
  const sections = hasSections ? await placesOf(pdf, listed) : sectionsAtAgendas(all);
  if (sections.length < 2) return [];
  const paragraphs = withoutAgendas(all, sections);
  const starts = sections.map(({ page }) => {
    const start = paragraphs.findIndex((each) => each.page >= page);
    return start < 0 ? paragraphs.length : start;
  });
  // The first one has the title of the talk above it.
  starts[0] = 0;
  return sections
    .map(({ title }, at) => {
      const texts = paragraphs.slice(starts[at], starts[at + 1]).map(({ text }) => text);
      return { title, content: texts.join('\n\n') };
    })
    .filter(({ content }) => content !== '');
}

async function placesOf(pdf: PDFDocumentProxy, listed: readonly Chapter[]): Promise<Section[]> {
  const sections: Section[] = [];
  for (const { title, dest } of listed) {
    const place = await findPlace(pdf, dest).catch(() => null);
    if (place) sections.push({ title, page: place.page });
  }
  return sections.sort((a, b) => a.page - b.page);
}

/** Many talks show the list of their sections again before each of them. */
function sectionsAtAgendas(all: readonly PdfParagraph[]): Section[] {
  const agendas = all.filter(({ text }) => isContentsHeading(text)).map(({ page }) => page);
  const titles = all.filter(({ page, text }) => page === agendas[0] && !isContentsHeading(text));
  const first = agendas.length - titles.length;
  // It can also stand by itself, before the first one.
  if (first !== 0 && first !== 1) return [];
  return titles.map(({ text }, at) => ({ title: text, page: agendas[first + at]! }));
}

async function readOutline(pdf: PDFDocumentProxy): Promise<Chapter[]> {
  return flatten((await pdf.getOutline().catch(() => null)) ?? [], 1);
}

function flatten(entries: readonly Entry[], level: number): Chapter[] {
  return entries.flatMap(({ title, dest, items }) => [{ title, level, dest }, ...flatten(items, level + 1)]);
}

function lengthOf(paragraphs: readonly PdfParagraph[]): number {
  return paragraphs.reduce((sum, { text }) => sum + text.length, 0);
}

/** Talks list their sections again before each of them, or beside each slide, whose own title can be one of theirs. */
function withoutAgendas(all: readonly PdfParagraph[], sections: readonly Section[]): PdfParagraph[] {
  const nameOf = (title: string) => lettersOf(title).replace(/^[\d.]+(?=\p{L})/u, '');
  const names = new Set(sections.map(({ title }) => nameOf(title)));
  const isListed = ({ text }: PdfParagraph) => names.has(nameOf(text)) || isContentsHeading(text);
  const lists = new Map<number, PdfParagraph[]>();
  for (const each of all.filter(isListed)) lists.set(each.page, [...(lists.get(each.page) ?? []), each]);
  return all.filter((each) => {
    const list = lists.get(each.page) ?? [];
    const isAgenda = list.length > Math.max(1, names.size / 2);
    const isSlideTitle = list.some(
      ({ text, size }) => size < each.size && nameOf(text) === nameOf(each.text),
    );
    return !isAgenda || isSlideTitle || !isListed(each);
  });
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
