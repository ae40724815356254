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

export function isTitle(line: string): boolean {
  return line.length < LONGEST_TITLE && !SENTENCE_END.test(line);
}

/** The dots and blanks in front of a page's number make a short title long. */
function linesOf(text: string): string[] {
  return text.split('\n').flatMap(
    (line) =>
      line
        .trim()
        .replace(/\s+/g, ' ')
        .replace(/(?:[.…·] ?){4,}/g, '…') || [],
  );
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

/** Among the lines up to the first sentence, which also hold the headings above that. */
export function findContents(paragraphs: readonly string[]): Contents | null {
  const lines = paragraphs.map(linesOf);
  const start = lines.findIndex(([first = '']) => /^(?:目\s*录|(?:table of )?contents)$/i.test(first));
  const sentence = lines.findIndex((each, at) => at > start && !each.every(isTitle));
  if (start < 0 || sentence < 0) return null;
  const listed = lines.slice(start, sentence).map((each, at) => each.slice(at === 0 ? 1 : 0).map(readTitle));
  const lastPage = listed.findLastIndex((titles) => titles.some(({ hasPage }) => hasPage));
  const length = lastPage > 0 ? lastPage + 1 : lengthWithoutPages(listed, readTitle(lines[sentence]![0]!));
  const names = listed.slice(0, length).flatMap((titles) => titles.map(({ name }) => name));
  return { start, end: start + length, titles: chaptersAmong([...new Set(names)]) };
}

/** Where no page tells: up to the last line before the text, and to the titles before that line that come again. */
function lengthWithoutPages(listed: readonly Title[][], next: Title): number {
  const names = new Set<string>();
  const isRepeated = listed.map((titles) => {
    const isKnown = titles.some(({ name }) => names.has(name));
    for (const { name } of titles) names.add(name);
    return isKnown;
  });
  // The text can have its heading in its own paragraph.
  let length = names.has(next.name) ? listed.length : Math.max(1, listed.length - 1);
  while (length > 1 && isRepeated[length - 1]) length--;
  return length;
}

function chaptersAmong(names: string[]): string[] {
  return names.some(isNumberedChapter) ? [] : names.filter((name) => !/^\d+\.\d/.test(name));
}

export function isNumberedChapter(name: string): boolean {
  return /^(?:第.+章|chapter\d)/i.test(name);
}
