import { dirname } from 'node:path';
import type { Kf8, Mobi, Ncx } from '@lingo-reader/mobi-parser';
import { bodyOf, PROTECTED_BOOK, readChapters, type SpineItem } from './book.ts';
import { type ParsedDocument, UnreadableFile } from './document.ts';

export async function parseMobi(path: string): Promise<ParsedDocument> {
  const { initKf8File, initMobiFile } = await import('@lingo-reader/mobi-parser');
  // The library wants a folder for pictures, and would make one where the program runs. It gets no picture to write.
  const folder = dirname(path);
  // Many files hold the book twice. The newer form has real headings.
  const newer = await initKf8File(path, folder).catch(() => null);
  return readChapters(newer ? newerSpine(newer) : olderSpine(await initMobiFile(path, folder)));
}

/** Parts of the library's books that its types hide. Its open way to a chapter writes pictures and styles to the disk. */
interface Inside {
  mobiFile: {
    palmdocHeader: { encryption: number };
    getNCX: () => Ncx | undefined;
    loadTextBuffer: (index: number) => Uint8Array;
  };
  loadText: (chapter: unknown) => string;
}

function inside(book: Kf8 | Mobi): Inside {
  const parts = book as unknown as Inside;
  if (parts.mobiFile.palmdocHeader.encryption !== 0) throw new UnreadableFile(PROTECTED_BOOK);
  return parts;
}

function newerSpine(book: Kf8): SpineItem[] {
  const parts = inside(book);
  const contents = book.getGuide()?.find(({ type }) => type.includes('toc'));
  const contentsId = contents && book.resolveHref(contents.href)?.id;
  const entries = withChildren(book.getToc()).map(({ href, label, level }) => ({
    id: book.resolveHref(href)?.id,
    title: label,
    level,
    place: '',
  }));
  return book.getSpine().map((chapter) => ({
    html: bodyOf(parts.loadText(chapter)),
    entries: entries.filter(({ id }) => id === chapter.id),
    isContents: chapter.id === contentsId,
  }));
}

/** Its headings are only large letters, so the titles come from the table of contents. */
function olderSpine(book: Mobi): SpineItem[] {
  const { mobiFile } = inside(book);
  const entries = withChildren(mobiFile.getNCX() ?? []);
  const contents = findContentsOffset(Buffer.from(mobiFile.loadTextBuffer(0)).toString('latin1'));
  return book.getSpine().map(({ text, start, end = Number.POSITIVE_INFINITY }) => ({
    html: text,
    entries: entries
      .filter(({ offset }) => offset >= start && offset < end)
      // It knows no levels, but that of chapters: they begin on a page of their own.
      .map(({ label, level }, at) => ({ title: label, level: level + Math.min(at, 1), place: '' })),
    isContents: contents >= start && contents < end,
  }));
}

/** The head of the text names it, which the library leaves out of the first chapter. */
function findContentsOffset(head: string): number {
  const [reference = ''] = /<reference[^>]*type="toc"[^>]*>/i.exec(head) ?? [];
  return Number(/filepos=["']?(\d+)/i.exec(reference)?.[1] ?? Number.NaN);
}

function withChildren<Entry extends { children?: Entry[] }>(
  entries: readonly Entry[],
  level = 1,
): (Entry & { level: number })[] {
  return entries.flatMap((entry) => [{ ...entry, level }, ...withChildren(entry.children ?? [], level + 1)]);
}
