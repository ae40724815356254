import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isTitle, readTitle, withoutBlanks } from '../../chunks/contents.ts';
import { type Heading, longChaptersAmong } from '../chapterTitles.ts';
import { headingsByLook } from '../headingsByLook.ts';
import type { PdfParagraph } from './paragraphs.ts';

type Entry = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number];

/**
 * What the file itself lists as its chapters, or else prints as such. The titles are those that stand in the text, where each
 * becomes one paragraph.
 */
export async function readChapterTitles(pdf: PDFDocumentProxy, all: PdfParagraph[]): Promise<string[]> {
  // Programs hold no headings.
  const paragraphs = all.filter(({ text }) => !text.startsWith('```'));
  const outline = (await pdf.getOutline().catch(() => null)) ?? [];
  const textLength = all.reduce((sum, { text }) => sum + text.length, 0);
  if (outline.length === 0)
    return longChaptersAmong(headingsByLook(paragraphs), textLength).map(({ title }) => title);
  const titles: string[] = [];
  for (const { title, dest } of longChaptersAmong(flatten(outline, 1), textLength)) {
    const heading = await findHeading(pdf, dest, paragraphs).catch(() => undefined);
    if (heading) joinHeading(all, all.indexOf(heading), title);
    titles.push(heading?.text ?? title);
  }
  return titles;
}

function flatten(entries: readonly Entry[], level: number): (Heading & Pick<Entry, 'dest'>)[] {
  return entries.flatMap(({ title, dest, items }) => [{ title, level, dest }, ...flatten(items, level + 1)]);
}

/** The first line below the place to which an entry leads. */
async function findHeading(
  pdf: PDFDocumentProxy,
  dest: Entry['dest'],
  paragraphs: readonly PdfParagraph[],
): Promise<PdfParagraph | undefined> {
  const place = typeof dest === 'string' ? await pdf.getDestination(dest) : dest;
  if (!place) return undefined;
  const page = typeof place[0] === 'number' ? place[0] : await pdf.getPageIndex(place[0]);
  const top = { XYZ: place[3], FitH: place[2] }[place[1].name as string] ?? Number.POSITIVE_INFINITY;
  const below = paragraphs.filter(
    (each) => each.page === page + 1 && each.base < top && /\p{L}/u.test(each.text),
  );
  const heading = below.toSorted((a, b) => b.base - a.base)[0];
  return heading && isTitle(heading.text) ? heading : undefined;
}

const MOST_HEADING_LINES = 5;

/** Many books print "CHAPTER", "ONE" and a title in capitals, each by itself. Only the title says what the chapter is about. */
function joinHeading(paragraphs: PdfParagraph[], start: number, title: string): void {
  const heading = paragraphs[start]!;
  const name = lettersOf(title);
  const lines = paragraphs.slice(start, start + MOST_HEADING_LINES).map(({ text }) => text);
  const end = lines.findIndex((_, at) => lettersOf(lines.slice(0, at + 1).join('')).endsWith(name));
  if (end < 1 || readTitle(heading.text).number !== '' || !lines.slice(0, end).every(isTitle)) return;
  heading.text = title;
  paragraphs.splice(start + 1, end);
}

function lettersOf(text: string): string {
  return withoutBlanks(text).toLowerCase();
}
