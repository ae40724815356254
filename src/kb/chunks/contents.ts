/** A book's own table of contents. It is no text, but knows what the chapters are called. */

const LONGEST_TITLE = 80;

/** What names a chapter, also when that ends in a number of its own, such as "Chapter 3". */
const LABEL = /^(?:第[^章节回卷部篇]+([章节回卷部篇])|(?:chapter|附\s*录)\s*\S+|\S+)/i;

interface Title {
  /** Without blanks, and without the number of its page. */
  name: string;
  /** Of a numbered chapter: 章, 节, 部 … */
  unit: string;
  hasPage: boolean;
}

export function readTitle(line: string): Title {
  if (line.length > 2 * LONGEST_TITLE) return { name: '', unit: '', hasPage: false };
  const [label = '', unit = ''] = LABEL.exec(line.trim()) ?? [];
  const rest = line.trim().slice(label.length);
  const title = rest.replace(/(?<![\s.…·])[\s.…·]*\d*$/, '');
  return { name: (label + title).replace(/\s+/g, ''), unit, hasPage: title !== rest && /\d$/.test(rest) };
}

/** Dots lead to the number of a page. */
export function isContentsLine(line: string): boolean {
  return /(?:[.…·]\s*){3}\d+$/.test(line);
}

const SENTENCE_END = /[。！？；]$|[^.…·\s][.!?;]$/;

function isTitle(line: string): boolean {
  return line.length < LONGEST_TITLE && !SENTENCE_END.test(line);
}

function linesOf(text: string): string[] {
  return text.split('\n').flatMap((line) => line.trim() || []);
}

/** How much of a text are sentences: nothing of a list, less than half of a page with a book's imprint and summary. */
export function shareOfSentences(text: string): number {
  const prose = linesOf(text).filter((line) => /[。！？；]|[a-z)][.!?;](?:\s|$)/.test(line));
  return prose.join('').length / Math.max(1, text.length);
}

/** Whether a text consists of titles or words, as a table of contents or an index does. */
export function isList(text: string): boolean {
  return shareOfSentences(text) < 0.1;
}

interface Contents {
  /** Its first paragraph, and the one behind it. */
  start: number;
  end: number;
  /** In reading order; empty where chapters are numbered, which shows without it. */
  titles: string[];
}

/** It ends where one of its titles comes again, or the first sentence. */
export function findContents(paragraphs: readonly string[]): Contents | null {
  const start = paragraphs.findIndex((paragraph) =>
    /^(?:目\s*录|(?:table of )?contents)$/i.test(linesOf(paragraph)[0]!),
  );
  if (start < 0) return null;
  const names = new Set<string>();
  let lastPaged = 0;
  for (let at = start; at < paragraphs.length; at++) {
    const lines = linesOf(paragraphs[at]!).slice(at === start ? 1 : 0);
    const titles = lines.map(readTitle);
    if (!lines.every(isTitle) || titles.some(({ name, hasPage }) => !hasPage && names.has(name))) {
      return { start, end: lastPaged ? lastPaged + 1 : at, titles: chaptersAmong([...names]) };
    }
    for (const { name } of titles) names.add(name);
    if (titles.some(({ hasPage }) => hasPage)) lastPaged = at;
  }
  return null;
}

function chaptersAmong(names: string[]): string[] {
  return names.some(isNumberedChapter) ? [] : names.filter((name) => !/^\d+\.\d/.test(name));
}

export function isNumberedChapter(name: string): boolean {
  return /^(?:第.+章|chapter\d)/i.test(name);
}
