import { log } from '../../shared/log.ts';
import { type Archive, withArchive } from './archive.ts';
import type { ParsedDocument } from './document.ts';
import { parseXml, readElements } from './xml.ts';

export async function parseDocx(path: string): Promise<ParsedDocument> {
  const text = await withArchive(path, async (archive) =>
    readParagraphs(await archive.read(await findMainPart(archive))),
  );
  if (text !== '') return { text };
  log.warn('[DocumentParser] DOCX text extraction yielded no content');
  return { text: '[DOCX file - text extraction limited]' };
}

async function findMainPart(archive: Archive): Promise<string> {
  let part = 'word/document.xml';
  readElements(await archive.read('_rels/.rels'), ({ attributes: { Type = '', Target = '' } }) => {
    if (Type.endsWith('/officeDocument')) part = Target.replace(/^\//, '');
  });
  return part;
}

const TEXT = new Set(['w:t', 'm:t']);
const BREAKS: Record<string, string> = { 'w:br': '\n', 'w:cr': '\n', 'w:tab': '\t' };
/** What was moved elsewhere, and the second form of a drawing's text for older programs. */
const LEFT_OUT = new Set(['w:moveFrom', 'mc:Fallback']);

/** Every paragraph is followed by a blank line, the cells of a table too. */
function readParagraphs(xml: Uint8Array): string {
  const parts: string[] = [];
  let inText = false;
  /** Only inside a run is a tab a character; before it, it is a stop of the ruler. */
  let runs = 0;
  let leftOut = 0;
  parseXml(xml, {
    onOpen: ({ name }) => {
      if (LEFT_OUT.has(name)) leftOut++;
      if (name === 'w:r') runs++;
      if (leftOut > 0) return;
      if (TEXT.has(name)) inText = true;
      if (runs > 0 && Object.hasOwn(BREAKS, name)) parts.push(BREAKS[name]!);
    },
    onText: (text) => {
      if (inText) parts.push(text);
    },
    onClose: ({ name }) => {
      if (LEFT_OUT.has(name)) leftOut--;
      if (name === 'w:r') runs--;
      if (TEXT.has(name)) inText = false;
      if (name === 'w:p' && leftOut === 0) parts.push('\n\n');
    },
  });
  return parts.join('').trim();
}
