/*
 * Turns a Word file into plain text and the titles of its chapters. The main part is found first,
 * because styles, numbering and notes are looked up beside it; styles and numbering must be read
 * before the paragraphs that use them. Lines of programs are then joined and notes put behind the
 * paragraphs that name them, while the titles come from the paragraphs as they were read.
 */
import { posix } from 'node:path';
import { type Archive, withArchive } from './archive.ts';
import { chaptersAmong, longChaptersAmong } from './chapterTitles.ts';
import type { ParsedDocument } from './document.ts';
import { DocxNumbers } from './docxNumbers.ts';
import { type Paragraph, readParagraphs } from './docxParagraphs.ts';
import { readStyles } from './docxStyles.ts';
import { headingsByLook } from './headingsByLook.ts';
import { programLines } from './programText.ts';
import { readElements } from './xml.ts';

export async function parseDocx(path: string): Promise<ParsedDocument> {
  const [paragraphs = [], ...notes] = await withArchive(path, async (archive) => {
    const main = await findMainPart(archive);
    const read = async <Content>(part: string, reader: (xml: Uint8Array) => Content): Promise<Content> => {
      const name = posix.join(posix.dirname(main), part);
      // `archive.read` throws for a missing name, and many documents have no notes or lists, so an
      // absent part reaches its reader as empty bytes.
      return reader(archive.has(name) ? await archive.read(name) : new Uint8Array());
    };
    const styles = await read('styles.xml', readStyles);
    const numbers = await read('numbering.xml', (xml) => new DocxNumbers(xml));
    const parts = [posix.basename(main), 'footnotes.xml', 'endnotes.xml'];
    return Promise.all(parts.map((part) => read(part, (xml) => readParagraphs(xml, styles, numbers))));
  });
  const text = withNotes(joinPrograms(paragraphs), notes.flat()).join('\n\n');
  const headings = paragraphs.flatMap(({ text: title, level }) => (level > 0 ? { title, level } : []));
  // Headings guessed by their look must leave 1000 characters for each chapter on average: 12
  // chapters in 9,000 characters give no titles.
  const chapters =
    headings.length > 1
      ? chaptersAmong(headings, text.length)
      : longChaptersAmong(headingsByLook(paragraphs.filter(({ isProgram }) => !isProgram)), text.length);
  return { text, titles: chapters.map(({ title }) => title) };
}

/** Each line of a program came as a paragraph. Some write all of their text with a typewriter's letters. */
function joinPrograms(paragraphs: readonly Paragraph[]): Paragraph[] {
  const programs = paragraphs.filter(({ isProgram }) => isProgram);
  // With 600 of 1000 characters in such letters, 1200 > 1000 and all of it is taken as prose.
  // Exactly half still counts as programs.
  if (2 * lengthOf(programs) > lengthOf(paragraphs))
    return paragraphs.map((each) => ({ ...each, text: each.text.trim() }));
  const joined: Paragraph[] = [];
  for (const paragraph of paragraphs) {
    const last = joined.at(-1);
    if (paragraph.isProgram && last?.isProgram) {
      // `last` is a copy, so the paragraphs that parseDocx reads again for headings stay
      // unchanged.
      last.text += `\n${paragraph.text}`;
      last.references = [...last.references, ...paragraph.references];
    } else joined.push({ ...paragraph });
  }
  return joined.map((each) =>
    each.isProgram ? { ...each, text: programLines(each.text).join('\n') } : each,
  );
}

const lengthOf = (paragraphs: readonly Paragraph[]) =>
  paragraphs.reduce((sum, { text }) => sum + text.length, 0);

/** Each behind the paragraph that names it. */
function withNotes(paragraphs: readonly Paragraph[], notes: readonly Paragraph[]): string[] {
  const texts = new Map<string, string>();
  // A note of several paragraphs comes in pieces under one key; the space before each also parts
  // the text from its mark.
  for (const { note, text } of notes) texts.set(note, `${texts.get(note) ?? ''} ${text}`);
  // A reference without a known note leaves its bare mark, and a note that nothing names is
  // dropped.
  return paragraphs.flatMap(({ text, references }) => [
    text,
    ...references.map(({ mark, note }) => mark + (texts.get(note) ?? '')),
  ]);
}

async function findMainPart(archive: Archive): Promise<string> {
  let part = 'word/document.xml';
  readElements(await archive.read('_rels/.rels'), ({ attributes: { Type = '', Target = '' } }) => {
    // Names in the archive have no leading slash, but a target can.
    if (Type.endsWith('/officeDocument')) part = Target.replace(/^\//, '');
  });
  return part;
}
