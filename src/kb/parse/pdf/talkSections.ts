/** The sections of a talk, as its file lists them, or its slides do again before each of them. */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isContentsHeading } from '../../chunks/contents.ts';
import { chaptersAmong } from '../chapterTitles.ts';
import type { DocumentChapter } from '../document.ts';
import { type Chapter, findPlace, lengthOf, lettersOf, readOutline } from './outline.ts';
import type { PdfParagraph } from './paragraphs.ts';

/** Landscape pages that hold more are those of a book. */
const LONGEST_SLIDE = 700;

interface Section {
  title: string;
  /** Of its first slide, which mostly has a title of its own. */
  page: number;
}

/** None where it lists none, or is no talk after all. */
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

function sectionsAtAgendas(all: readonly PdfParagraph[]): Section[] {
  const agendas = all.filter(({ text }) => isContentsHeading(text)).map(({ page }) => page);
  const titles = all.filter(({ page, text }) => page === agendas[0] && !isContentsHeading(text));
  const first = agendas.length - titles.length;
  // It can also stand by itself, before the first one.
  if (first !== 0 && first !== 1) return [];
  return titles.map(({ text }, at) => ({ title: text, page: agendas[first + at]! }));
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
