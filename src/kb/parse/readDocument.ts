import { log } from '../../shared/log.ts';
import type { DocumentType } from '../../shared/records/knowledge.ts';
import { checkLength, DAMAGED_FILE, type ParsedDocument, UnreadableFile } from './document.ts';
import { parseDocx } from './docx.ts';
import { parseEpub } from './epub.ts';
import { parseMobi } from './mobi.ts';
import { parsePdf } from './pdf/readPdf.ts';
import { readTextFile } from './textFile.ts';
import { readUnderlinedTitles } from './underlinedTitles.ts';

type Parser = (path: string, onPage: () => void) => Promise<ParsedDocument>;

/** One for each kind that a base takes. Their libraries are loaded on first use. */
const PARSERS: Record<Exclude<DocumentType, 'txt' | 'md'>, Parser> = {
  pdf: parsePdf,
  docx: parseDocx,
  epub: parseEpub,
  mobi: parseMobi,
};

function hasParser(fileType: string): fileType is keyof typeof PARSERS {
  return Object.hasOwn(PARSERS, fileType);
}

const NOTHING_READ: Record<string, string> = {
  pdf: '这份 PDF 只有图片，没有文字',
  docx: '这份 Word 文档里没有文字',
};

/** `onPage` hears when a page of a PDF begins. */
export async function readDocument(
  path: string,
  fileType: string,
  onPage: () => void = () => {},
): Promise<ParsedDocument> {
  if (fileType === 'txt' || fileType === 'md') {
    const text = await readTextFile(path);
    checkLength(text.length);
    return fileType === 'txt' ? readUnderlinedTitles(text) : { text };
  }
  if (!hasParser(fileType)) throw new Error(`Unsupported file type: ${fileType}`);
  const kind = fileType.toUpperCase();
  const document = await PARSERS[fileType](path, onPage).catch((error) => {
    log.error(`[DocumentParser] ${kind} parse error:`, error);
    if (error instanceof UnreadableFile) throw error;
    // The system's own words tell of a file that is gone or locked.
    if (error.syscall) throw new Error(`Failed to parse ${kind}: ${error.message}`);
    throw new UnreadableFile(DAMAGED_FILE);
  });
  if (document.text !== '') return document;
  log.warn(`[DocumentParser] ${kind} text extraction yielded no content`);
  throw new Error(`未能从该文档解析出任何可索引内容：${NOTHING_READ[fileType] ?? '这本书里没有文字'}`);
}
