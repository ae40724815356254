import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { log } from '../../shared/log.ts';
import { isChapterHeading } from '../chunks/sections.ts';
import type { ParsedDocument } from './document.ts';
import { paragraphsOf } from './pdfParagraphs.ts';

/** Less is what remains of a scanned book: page numbers and stamps. */
const SHORTEST_TEXT = 50;

export async function parsePdf(path: string): Promise<ParsedDocument> {
  const pdf = await openPdf(path);
  const pages: string[][] = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number);
    const { items } = await page.getTextContent();
    pages.push(paragraphsOf(items.filter((item) => 'str' in item)));
    page.cleanup();
  }
  // Blank lines make a chapter of each paragraph that stands before the first heading: in a text without any, of each page.
  const joint = pages.flat().some(isChapterHeading) ? '\n\n' : '\n';
  const text = pages
    .map((page) => page.join(joint))
    .join('\n\n')
    .trim();
  if (text.length >= SHORTEST_TEXT) return { text };
  log.warn('[DocumentParser] PDF text extraction yielded little content, file may be image-based');
  return { text: `[PDF file - text extraction limited. Pages: ${pdf.numPages}]` };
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
  }).promise;
}
