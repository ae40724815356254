/**
 * A chapter's HTML as plain text. Books come from anywhere: each function walks the text once, from one angle bracket to
 * the next, so that a million of them take no longer than a million letters.
 */
import { formulaReader } from './formulaReader.ts';
import { raisedText } from './formulaText.ts';
import { parseXml } from './xml.ts';

interface Tag {
  start: number;
  /** Behind the closing bracket. */
  end: number;
  /** In small letters; empty for a comment and the like. */
  name: string;
  closes: boolean;
}

/** A line ends with these elements. */
const LINES = new Set('p div li h1 h2 h3 h4 h5 h6 tr table ul ol blockquote section'.split(' '));
const CELLS = new Set(['td', 'th']);
const HEADINGS = new Set(['h1', 'h2', 'h3']);
const TAG_NAME = /^(\/?)([a-z][a-z0-9]*)/i;
const LONGEST_NAME = 16;

const ENTITIES = [
  ['&nbsp;', ' '],
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&quot;', '"'],
  ['&#39;', "'"],
] as const;

export function htmlToText(html: string): string {
  const endOfWhole = wholeFinder(html);
  const parts: string[] = [];
  /** Where raised text has begun; null outside of it. */
  let raisedFrom: number | null = null;
  let from = 0;
  for (let tag = nextTag(html, 0); tag; tag = nextTag(html, from)) {
    const text = html.slice(from, tag.start);
    if (!isInsideRow(tag) || text.trim() !== '') parts.push(text);
    const wholeEnd = endOfWhole(tag);
    from = wholeEnd ?? tag.end;
    if (tag.name === 'sup') {
      if (tag.closes && raisedFrom !== null) parts.push(raisedText(parts.splice(raisedFrom).join('').trim()));
      raisedFrom = tag.closes ? null : parts.length;
    } else if (wholeEnd === null) parts.push(replacementOf(tag));
    else parts.push(tag.name === 'math' ? mathText(html.slice(tag.start, wholeEnd)) : ' ');
  }
  parts.push(html.slice(from));
  return decodeEntities(parts.join(''))
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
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

function replacementOf({ name, closes }: Tag): string {
  if (name === 'br' || (closes && LINES.has(name))) return '\n';
  return closes && CELLS.has(name) ? ' ' : '';
}

/** Between the cells of a row a file may break its lines as it likes. */
function isInsideRow({ name, closes }: Tag): boolean {
  return closes ? name === 'tr' : CELLS.has(name);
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
  const [, slash, name = ''] =
    TAG_NAME.exec(html.slice(start + 1, Math.min(end, start + LONGEST_NAME))) ?? [];
  return { start, end, name: name.toLowerCase(), closes: slash === '/' };
}

function decodeEntities(text: string): string {
  return ENTITIES.reduce((decoded, [entity, character]) => decoded.replaceAll(entity, character), text);
}
