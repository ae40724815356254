import { posix } from 'node:path';
import { type Archive, withArchive } from './archive.ts';
import { bodyOf, PROTECTED_BOOK, readChapters, type SpineItem } from './book.ts';
import type { Entry } from './bookEntries.ts';
import { type ParsedDocument, UnreadableFile } from './document.ts';
import { readListStyles } from './ListNumbers.ts';
import { decodeText } from './textFile.ts';
import { readElements } from './xml.ts';

export function parseEpub(path: string): Promise<ParsedDocument> {
  return withArchive(path, (archive) => readChapters(readSpine(archive)));
}

async function* readSpine(archive: Archive): AsyncGenerator<SpineItem> {
  const { spine, contents, sheets } = await readPackage(archive);
  const entries = await readEntries(archive, contents);
  // Without them a book can still be read.
  const css = await Promise.all(sheets.map((name) => archive.read(name).catch(() => Buffer.of())));
  const listStyles = readListStyles(css.map(decodeText).join('}'));
  const locked = await readLockedNames(archive);
  for (const name of spine) {
    if (locked.has(name)) throw new UnreadableFile(PROTECTED_BOOK);
    yield {
      html: archive.has(name) ? bodyOf(decodeText(await archive.read(name))) : '',
      entries: entries.get(name),
      isContents: contents.includes(name),
      listStyles,
    };
  }
}

interface Package {
  /** The names of the chapters in reading order. */
  spine: string[];
  /** Of the files that may hold the table of contents, best first. */
  contents: string[];
  /** Of the style sheets. */
  sheets: string[];
}

async function readPackage(archive: Archive): Promise<Package> {
  let packageName = '';
  readElements(await archive.read('META-INF/container.xml'), ({ name, attributes }) => {
    if (name === 'rootfile') packageName ||= attributes['full-path'] ?? '';
  });

  const names = new Map<string, string>();
  const spine: string[] = [];
  const contents: string[] = [];
  const sheets: string[] = [];
  readElements(await archive.read(packageName), ({ name, attributes }) => {
    const { id = '', href = '', idref = '', properties = '', 'media-type': type } = attributes;
    if (name === 'item') {
      names.set(id, resolveName(packageName, href));
      if (properties.split(' ').includes('nav')) contents.unshift(resolveName(packageName, href));
      if (type === 'text/css') sheets.push(resolveName(packageName, href));
      if (type === 'application/x-dtbncx+xml') contents.push(resolveName(packageName, href));
    }
    if (name === 'itemref') spine.push(names.get(idref) ?? '');
    if (name === 'reference' && attributes.type === 'toc') contents.push(resolveName(packageName, href));
  });
  // Some list a file once for each of its sections.
  return { spine: [...new Set(spine)], contents, sheets };
}

/** By the file that they stand for. */
async function readEntries(archive: Archive, contents: string[]): Promise<Map<string, Entry[]>> {
  const entries = new Map<string, Entry[]>();
  const file = contents.find(archive.has);
  if (file === undefined) return entries;
  const add = ({ href = '', title, level }: Link) => {
    // Programs that list all links also list those that lead back from notes.
    if (/^[^\p{L}\d]*[←-⇿]/u.test(title)) return;
    const name = resolveName(file, href);
    const entry = { title: title.replace(/\s+/g, ' ').trim(), level, place: href.split('#')[1] ?? '' };
    if (entries.has(name)) entries.get(name)!.push(entry);
    else entries.set(name, [entry]);
  };

  let label = '';
  let links: Link[] = [];
  readElements(await archive.read(file), ({ name, attributes, depth: level, text }) => {
    // The older form: a label, then the file that it stands for.
    if (name === 'navLabel') label = text();
    if (name === 'content') add({ href: attributes.src, title: label, level });
    // The newer form: lists of links, of which only one is the table of contents.
    if (name === 'a') links.push({ href: attributes.href, title: text(), level });
    if (name === 'nav') {
      if (attributes['epub:type'] === 'toc') for (const link of links) add(link);
      links = [];
    }
  });
  return entries;
}

interface Link {
  href: string | undefined;
  title: string;
  level: number;
}

async function readLockedNames(archive: Archive): Promise<Set<string>> {
  const names = new Set<string>();
  const list = 'META-INF/encryption.xml';
  if (!archive.has(list)) return names;
  readElements(await archive.read(list), ({ name, attributes }) => {
    if (name === 'CipherReference') names.add(resolveName('', attributes.URI ?? ''));
  });
  return names;
}

/** The name in the archive that a reference of one of its files means, without the place inside that file. */
function resolveName(from: string, href: string): string {
  const [path = ''] = href.split('#');
  try {
    return posix.join(posix.dirname(from), decodeURIComponent(path));
  } catch {
    return posix.join(posix.dirname(from), path);
  }
}
