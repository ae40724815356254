/**
 * A chapter's HTML as plain text. Books come from anywhere: each function walks the text once, from one angle bracket to
 * the next, so that a million of them take no longer than a million letters.
 */
import { decodeEntities } from './entities.ts';
import { formulaReader } from './formulaReader.ts';
import type { ListStyles } from './ListNumbers.ts';
import { type Page, PageWriter } from './PageWriter.ts';
import { parseXml } from './xml.ts';

interface Tag {
  start: number;
  /** Behind the closing bracket. */
  end: number;
  /** In small letters; empty for a comment and the like. */
  name: string;
  closes: boolean;
}

/** What an element does to the lines of its page, where it begins and where it ends. */
type Effect = (page: PageWriter, closes: boolean, source: string) => void;

const paragraph: Effect = (page) => page.endParagraph();
const row: Effect = (page, closes) => (closes ? page.closeRow() : page.openRow());
const cell: Effect = (page, closes) => (closes ? page.closeCell() : page.openCell());
const PARAGRAPHS =
  'p div table caption dl blockquote hr section article header footer main aside address figure figcaption';

const EFFECTS = new Map<string, Effect>([
  ...PARAGRAPHS.split(' ').map((name) => [name, paragraph] as const),
  ...[1, 2, 3, 4, 5, 6].map((rank): [string, Effect] => [
    `h${rank}`,
    (page, closes) => page.endParagraph(closes ? 0 : rank),
  ]),
  ...['ul', 'ol'].map((name): [string, Effect] => [
    name,
    (page, closes, source) => (closes ? page.closeList() : page.openList(source)),
  ]),
  ['li', (page, closes, source) => (closes ? page.closeItem() : page.openItem(source))],
  ...['dt', 'dd'].map((name) => [name, row] as const),
  ['tr', (page, closes, source) => row(page.leaveCell(), closes, source)],
  ['td', cell],
  ['th', cell],
  ['pre', (page, closes) => (closes ? page.closeProgram() : page.openProgram())],
  ['sup', (page, closes) => (closes ? page.closeRaised() : page.openRaised())],
  ['a', (page, closes, source) => page.follow(!closes && LINK_INSIDE.test(source))],
  // Some files also close it.
  ['br', (page, closes) => closes || page.breakLine()],
]);

const HEADINGS = new Set(['h1', 'h2', 'h3']);
const ID = /\s(?:id|name)=["']([^"']+)/;
const LINK_INSIDE = /\s(?:filepos|href)=["']?(?!https?:|mailto:)/i;
const TAG_NAME = /<(\/?)([a-z][a-z0-9]*)/iy;

export function htmlToText(html: string): string {
  return readPage(html).lines.join('\n').trim();
}

/** `ids` are those of the elements that the caller wants to find again. */
export function readPage(
  html: string,
  ids: ReadonlySet<string> = new Set(),
  styles: ListStyles = new Map(),
): Page {
  const page = new PageWriter(styles);
  const endOfWhole = wholeFinder(html);
  let text = '';
  let from = 0;
  for (let tag = nextTag(html, 0); tag; tag = nextTag(html, from)) {
    text += html.slice(from, tag.start);
    from = tag.end;
    const effect = EFFECTS.get(tag.name);
    const wholeEnd = effect ? null : endOfWhole(tag);
    if (wholeEnd !== null) {
      text += tag.name === 'math' ? mathText(html.slice(tag.start, wholeEnd)) : ' ';
      from = wholeEnd;
    } else if (effect || ids.size > 0) {
      page.write(decodeEntities(text));
      text = '';
      const source = html.slice(tag.start, tag.end);
      effect?.(page, tag.closes, source);
      if (source.endsWith('/>')) effect?.(page, true, source);
      const id = ids.size > 0 ? ID.exec(source)?.[1] : undefined;
      if (id !== undefined && ids.has(id)) page.mark(id);
    }
  }
  page.write(decodeEntities(text + html.slice(from)));
  return page.end();
}

/** These are no text, but code, the way around a book, and formulas. */
const WHOLE = ['script', 'style', 'nav', 'math'];

/** Tells where an element ends that is taken as a whole; null for other tags and one that never ends. */
function wholeFinder(html: string): (tag: Tag) => number | null {
  const endings = new Map(WHOLE.map((name) => [name, new RegExp(`</${name}\\s*>`, 'gi')]));
  return ({ name, closes, end }) => {
    const ending = endings.get(name);
    if (!ending || closes || html[end - 2] === '/') return null;
    ending.lastIndex = end;
    if (ending.test(html)) return ending.lastIndex;
    // Nor will any later one end.
    endings.delete(name);
    return null;
  };
}

function mathText(math: string): string {
  const formula = formulaReader();
  parseXml(Buffer.from(math), {
    onOpen: ({ name }) => formula.open(name.slice(name.indexOf(':') + 1)),
    onText: formula.read,
    onClose: formula.close,
  });
  return formula.text();
}

/** The text of the first heading of level 1 to 3; empty when there is none. */
export function firstHeadingText(html: string): string {
  const parts: string[] = [];
  let from: number | null = null;
  for (let tag = nextTag(html, 0); tag; tag = nextTag(html, tag.end)) {
    const isHeading = HEADINGS.has(tag.name);
    if (from !== null) parts.push(html.slice(from, tag.start));
    if (from !== null && isHeading && tag.closes) {
      return decodeEntities(parts.join(' ')).replace(/\s+/g, ' ').trim();
    }
    if (from !== null || (isHeading && !tag.closes)) from = tag.end;
  }
  return '';
}

function nextTag(html: string, from: number): Tag | null {
  const start = html.indexOf('<', from);
  const end = start < 0 ? 0 : html.indexOf('>', start) + 1;
  if (end === 0) return null;
  TAG_NAME.lastIndex = start;
  const [, slash, name = ''] = TAG_NAME.exec(html) ?? [];
  return { start, end, name: name.toLowerCase(), closes: slash === '/' };
}
