import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { isChapterHeading } from '../chunks/sections.ts';
import { chapterTitles, type Heading } from './chapterTitles.ts';
import { checkLength, type ParsedDocument, UnreadableFile } from './document.ts';
import { type Line, linesOf } from './pdfLines.ts';
import { paragraphsOf } from './pdfParagraphs.ts';
import { withoutRunningHeads } from './pdfRunningHeads.ts';

/** Less is what remains of a scanned book: page numbers and stamps. */
const SHORTEST_TEXT = 50;

export async function parsePdf(path: string, onPage: () => void): Promise<ParsedDocument> {
  onPage();
  const pdf = await openPdf(path);
  const pages: Line[][] = [];
  let length = 0;
  for (let number = 1; number <= pdf.numPages; number++) {
    onPage();
    const page = await pdf.getPage(number);
    const { items } = await page.getTextContent();
    const lines = linesOf(items.filter((item) => 'str' in item));
    length += lines.reduce((sum, { text }) => sum + text.length, 0);
    checkLength(length);
    pages.push(lines);
    page.cleanup();
  }
  const paragraphs = paragraphsOf(withoutRunningHeads(pages));
  const titles = await readTitles(pdf, paragraphs.join('').length);
  // Blank lines make a chapter of each paragraph that stands before the first heading, which may never come.
  const text = paragraphs.join(titles.length > 0 || paragraphs.some(isChapterHeading) ? '\n\n' : '\n');
  return text.length >= SHORTEST_TEXT ? { text, titles } : { text: '' };
}

/** Shorter pieces are no chapters, but the pages of a talk. */
const SHORTEST_CHAPTER = 1000;

/** Of the chapters, as the file itself lists them. */
async function readTitles(pdf: PDFDocumentProxy, textLength: number): Promise<string[]> {
  type Entry = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number];
  const flatten = (entries: Entry[], level: number): Heading[] =>
    entries.flatMap(({ title, items }) => [{ title, level }, ...flatten(items, level + 1)]);
  const outline = await pdf.getOutline().catch(() => null);
  const titles = chapterTitles(flatten(outline ?? [], 1), textLength);
  return titles.length * SHORTEST_CHAPTER > textLength ? [] : titles;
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
