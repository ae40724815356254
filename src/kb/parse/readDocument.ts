import { errorMessage } from '../../shared/errorMessage.ts';
import { log } from '../../shared/log.ts';
import type { ParsedDocument } from './document.ts';
import { parseDocx } from './docx.ts';
import { parseEpub } from './epub.ts';
import { parseMobi } from './mobi.ts';
import { parsePdf } from './pdf.ts';
import { readTextFile } from './textFile.ts';

/** Their libraries are loaded on first use. */
const PARSERS: Record<string, (path: string) => Promise<ParsedDocument>> = {
  pdf: parsePdf,
  docx: parseDocx,
  epub: parseEpub,
  mobi: parseMobi,
};

export async function readDocument(path: string, fileType: string): Promise<ParsedDocument> {
  if (fileType === 'txt' || fileType === 'md') return { text: await readTextFile(path) };
  const parse = Object.hasOwn(PARSERS, fileType) ? PARSERS[fileType] : undefined;
  if (!parse) throw new Error(`Unsupported file type: ${fileType}`);
  try {
    return await parse(path);
  } catch (error) {
    const kind = fileType.toUpperCase();
    log.error(`[DocumentParser] ${kind} parse error:`, error);
    throw new Error(`Failed to parse ${kind}: ${errorMessage(error)}`);
  }
}
