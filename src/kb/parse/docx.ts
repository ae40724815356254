import { posix } from 'node:path';
import { type Archive, withArchive } from './archive.ts';
import { chaptersAmong, longChaptersAmong } from './chapterTitles.ts';
import type { ParsedDocument } from './document.ts';
import { type Paragraph, readParagraphs } from './docxParagraphs.ts';
import { readStyles } from './docxStyles.ts';
import { headingsByLook } from './headingsByLook.ts';
import { readElements } from './xml.ts';

export async function parseDocx(path: string): Promise<ParsedDocument> {
  const [paragraphs = [], ...notes] = await withArchive(path, async (archive) => {
    const main = await findMainPart(archive);
    const read = async <Content>(part: string, reader: (xml: Uint8Array) => Content): Promise<Content> => {
      const name = posix.join(posix.dirname(main), part);
      return reader(archive.has(name) ? await archive.read(name) : new Uint8Array());
    };
    const styles = await read('styles.xml', readStyles);
    const parts = [posix.basename(main), 'footnotes.xml', 'endnotes.xml'];
    return Promise.all(parts.map((part) => read(part, (xml) => readParagraphs(xml, styles))));
  });
  const text = withNotes(paragraphs, notes.flat()).join('\n\n');
  const headings = paragraphs.flatMap(({ text: title, level }) => (level > 0 ? { title, level } : []));
  const chapters =
    headings.length > 1
      ? chaptersAmong(headings, text.length)
      : longChaptersAmong(headingsByLook(paragraphs), text.length);
  return { text, titles: chapters.map(({ title }) => title) };
}

/** Each behind the paragraph that names it. */
function withNotes(paragraphs: readonly Paragraph[], notes: readonly Paragraph[]): string[] {
  const texts = new Map<string, string>();
  for (const { note, text } of notes) texts.set(note, `${texts.get(note) ?? ''} ${text}`);
  return paragraphs.flatMap(({ text, references }) => [
    text,
    ...references.map(({ mark, note }) => mark + (texts.get(note) ?? '')),
  ]);
}

async function findMainPart(archive: Archive): Promise<string> {
  let part = 'word/document.xml';
  readElements(await archive.read('_rels/.rels'), ({ attributes: { Type = '', Target = '' } }) => {
    if (Type.endsWith('/officeDocument')) part = Target.replace(/^\//, '');
  });
  return part;
}
