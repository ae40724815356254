import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isChapterHeading } from '../../chunks/sections.ts';
import { checkLength, type ParsedDocument, UnreadableFile } from '../document.ts';
import { describeEmptyPages } from './emptyPages.ts';
import { FixedFonts } from './fonts.ts';
import { type Line, linesOf } from './lines.ts';
import { readChapterTitles } from './outline.ts';
import { paragraphsOf } from './paragraphs.ts';
import { withoutRunningHeads } from './runningHeads.ts';
import { readSections } from './talkSections.ts';

/** Less is what remains of a scanned book: page numbers and stamps. */
const SHORTEST_TEXT = 50;

export async function parsePdf(path: string, onPage: () => void): Promise<ParsedDocument> {
  onPage();
  const pdf = await openPdf(path);
  const pages: Line[][] = [];
  const numbers: number[] = [];
  const fonts = new FixedFonts();
  let slides = 0;
  let length = 0;
  for (let number = 1; number <= pdf.numPages; number++) {
    onPage();
    const page = await pdf.getPage(number);
    const { items } = await page.getTextContent();
    const { width, height } = page.getViewport({ scale: 1 });
    if (width > height) slides++;
    const lines = linesOf(
      items.filter((item) => 'str' in item),
      fonts,
    );
    length += lines.reduce((sum, { text }) => sum + text.length, 0);
    checkLength(length);
    const last = pages.length - 1;
    const place = last >= 0 && isStepTo(pages[last]!, lines) ? last : last + 1;
    pages[place] = lines;
    numbers[place] = number;
    page.cleanup();
  }
  const areSlides = slides > pdf.numPages / 2;
  const printed = withoutRunningHeads(pages, areSlides);
  const paragraphs = paragraphsOf(printed).map((each) => ({ ...each, page: numbers[each.page]! }));
  const chapters = areSlides ? await readSections(pdf, paragraphs) : [];
  const titles = chapters.length > 0 ? [] : await readChapterTitles(pdf, paragraphs);
  // Blank lines make a chapter of each paragraph that stands before the first heading, which may never come.
  const hasChapters = titles.length > 0 || paragraphs.some(({ text }) => isChapterHeading(text));
  const texts = paragraphs.map(({ text }) => text);
  const text = hasChapters ? texts.join('\n\n') : texts.join('\n').replace(/\n+/g, '\n');
  const empty = numbers.filter((_, page) => printed[page]!.length === 0);
  return text.length >= SHORTEST_TEXT
    ? { text, chapters, titles, notice: describeEmptyPages(empty) }
    : { text: '' };
}

/** Talks show a slide once for each of its points, and the last time all of them. */
function isStepTo(slide: readonly Line[], next: readonly Line[]): boolean {
  const texts = new Set(next.map(({ text }) => text));
  return slide.length > 0 && slide.every(({ text }) => texts.has(text));
}

async function openPdf(path: string): Promise<PDFDocumentProxy> {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  return getDocument({
    data: new Uint8Array(await readFile(path)),
    // Without these tables many Chinese files give no text. On Windows too the library wants folders to end in a slash.
    cMapUrl: `${join(library, 'cmaps')}/`,
    cMapPacked: true,
    standardFontDataUrl: `${join(library, 'standard_fonts')}/`,
    isEvalSupported: false,
    disableFontFace: true,
    verbosity: VerbosityLevel.ERRORS,
  }).promise.catch((error: Error) => {
    throw error.name === 'PasswordException' ? new UnreadableFile('这份 PDF 有密码，去掉密码再上传') : error;
  });
}
