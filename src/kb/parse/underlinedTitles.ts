import { type Heading, longChaptersAmong } from './chapterTitles.ts';
import type { ParsedDocument } from './document.ts';

const UNDERLINE = /^([*=#~^-])\1{2,}\s*$/;
const ITEM = /^\s*[*-]\s+/m;

/**
 * Manuals in plain text set a line of signs below each title, others for a section than for a chapter. Their tables of
 * contents are lists of those titles, and left out.
 */
export function readUnderlinedTitles(text: string): ParsedDocument {
  const lines = text.split('\n');
  const signs: string[] = [];
  const headings: Heading[] = [];
  const printed = lines.filter((line, at) => {
    const sign = UNDERLINE.exec(line)?.[1];
    const title = lines[at - 1]?.trim() ?? '';
    if (!sign || !isUnderlined(title, line.trim().length) || lines[at - 2]?.trim()) return true;
    if (!signs.includes(sign)) signs.push(sign);
    headings.push({ title, level: signs.indexOf(sign) });
    return false;
  });
  const titles = longChaptersAmong(headings, text.length).map(({ title }) => title);
  if (titles.length === 0) return { text };
  const names = new Set(headings.map(({ title }) => lettersOf(title)));
  const isContents = (paragraph: string) => {
    const [before, ...items] = paragraph.split(ITEM);
    return before === '' && items.length > 0 && items.every((item) => names.has(lettersOf(item)));
  };
  const paragraphs = printed.join('\n').split(/\n\s*\n/);
  return { text: paragraphs.filter((paragraph) => !isContents(paragraph)).join('\n\n'), titles };
}

/** Both can print the same title with other dashes and quotation marks. */
function lettersOf(title: string): string {
  return title.replace(/[^\p{L}\d]+/gu, '');
}

/** A Chinese character is as wide as two signs. */
function isUnderlined(title: string, width: number): boolean {
  return /\p{L}/u.test(title) && width >= title.length && width <= 2 * title.length + 2;
}
