import { posix } from 'node:path';
import { type Archive, withArchive } from './archive.ts';
import { chapterTitles } from './chapterTitles.ts';
import type { ParsedDocument } from './document.ts';
import { readParagraphs } from './docxParagraphs.ts';
import { readStyles } from './docxStyles.ts';
import { readElements } from './xml.ts';

export async function parseDocx(path: string): Promise<ParsedDocument> {
  const paragraphs = await withArchive(path, async (archive) => {
    const main = await findMainPart(archive);
    const styles = posix.join(posix.dirname(main), 'styles.xml');
    const known = archive.has(styles) ? readStyles(await archive.read(styles)) : new Map();
    return readParagraphs(await archive.read(main), known);
  });
  const text = paragraphs.map((paragraph) => paragraph.text).join('\n\n');
  const headings = paragraphs.flatMap(({ text: title, level }) => (level > 0 ? { title, level } : []));
  return { text, titles: chapterTitles(headings, text.length) };
}

async function findMainPart(archive: Archive): Promise<string> {
  let part = 'word/document.xml';
  readElements(await archive.read('_rels/.rels'), ({ attributes: { Type = '', Target = '' } }) => {
    if (Type.endsWith('/officeDocument')) part = Target.replace(/^\//, '');
  });
  return part;
}
