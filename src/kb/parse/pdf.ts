import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join, sep } from 'node:path';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { log } from '../../shared/log.ts';
import { isChapterHeading } from '../chunks/sections.ts';
import type { ParsedDocument } from './document.ts';
import { plainCharacters } from './pdfCharacters.ts';

/** Less is what remains of a scanned book: page numbers and stamps. */
const SHORTEST_TEXT = 50;

export async function parsePdf(path: string): Promise<ParsedDocument> {
  const pdf = await openPdf(path);
  const pages: string[] = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number);
    pages.push(await readPage(page));
    page.cleanup();
  }
  const text = pages.join('\n\n').trim();
  if (text.length >= SHORTEST_TEXT) return { text };
  log.warn('[DocumentParser] PDF text extraction yielded little content, file may be image-based');
  return { text: `[PDF file - text extraction limited. Pages: ${pdf.numPages}]` };
}

async function openPdf(path: string): Promise<PDFDocumentProxy> {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  return getDocument({
    data: new Uint8Array(await readFile(path)),
    // Without these tables many Chinese files give no text.
    cMapUrl: join(library, 'cmaps') + sep,
    cMapPacked: true,
    standardFontDataUrl: join(library, 'standard_fonts') + sep,
    isEvalSupported: false,
    disableFontFace: true,
    verbosity: VerbosityLevel.ERRORS,
  }).promise;
}

/**
 * The file knows lines, but no paragraphs. A blank line before each heading of a chapter keeps a book from becoming one
 * endless paragraph.
 */
async function readPage(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent();
  const text = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('');
  return plainCharacters(text)
    .split('\n')
    .map((line) => (isChapterHeading(line) ? `\n${line}` : line))
    .join('\n');
}
