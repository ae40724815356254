/** A book's own table of contents. It is no text, but knows what the chapters are called. */

const LONGEST_TITLE = 80;

/** What counts chapters: "第三章", "Chapter 3". A number at the end of another title is that of its page. */
const CHINESE_NUMBER = /第\s*[一二三四五六七八九十百千万零〇0-9]+\s*(章|节|回|卷|部|篇|编|讲|课|单元)/;
const ENGLISH_NUMBER = /(chapter|lecture|lesson|unit|part)\s+(?:\d+(?:\.\d+)*|[ivxlc]+)\b/;
const APPENDIX_NUMBER = /附\s*录\s*[a-z0-9一二三四五六七八九十]+|appendix\s+(?:[a-z]|\d+)\b/;
const NUMBERS = [CHINESE_NUMBER, ENGLISH_NUMBER, APPENDIX_NUMBER].map(({ source }) => source).join('|');
/** Dots may begin at its last letter. */
const LABEL = new RegExp(`^(?:(${NUMBERS})|\\S+?(?=\\s|…|[.·]{2}|$))`, 'i');

const RANKS: Record<string, number> = { 部: 0, 篇: 0, 卷: 0, 编: 0, 单元: 0, part: 0, unit: 0, 节: 2 };

interface Title {
  /** Without blanks, and without the number of its page. */
  name: string;
  /** Of a numbered chapter: "第三章", "chapter3". Else empty. */
  number: string;
  /** 0 for a part, which holds chapters, 2 for a section of one. */
  rank: number;
  hasPage: boolean;
}

export function readTitle(line: string): Title {
  if (line.length > 2 * LONGEST_TITLE) return { name: '', number: '', rank: 1, hasPage: false };
  const plain = withPlainDots(line.trim());
  const [label = '', number = '', chinese, english] = LABEL.exec(plain) ?? [];
  const rest = plain.slice(label.length);
  const title = rest.replace(/(?<![\s.…·])[\s.…·]*\d*$/, '');
  return {
    name: withoutBlanks(label + title),
    number: withoutBlanks(number).toLowerCase(),
    rank: RANKS[(chinese ?? english ?? '').toLowerCase()] ?? 1,
    hasPage: title !== rest && /\d$/.test(rest),
  };
}

export function withoutBlanks(text: string): string {
  return text.replace(/\s+/g, '');
}

/** Dots lead to the number of a page. */
export function isContentsLine(line: string): boolean {
  return /(?:…|[.·]\s*[.·]\s*[.·])\s*\d+$/.test(withPlainDots(line));
}

/** Some fonts draw those of a table of contents with signs that only look like dots. */
function withPlainDots(line: string): string {
  return line.replace(/[⋅ꞏ]/g, '·');
}

/** Where the title leaves no room for dots, numbers stand around it. */
const FULL_LINE = /^\d+\s.+\s\d+$/;

const SENTENCE_END = /[。！？；]$|[^.…·\s][.!?;]$/;

export function isTitle(line: string): boolean {
  return line.length < LONGEST_TITLE && !SENTENCE_END.test(line);
}

/** Of a table of contents, where a title can also be a question, or too long for one line. */
function isEntry(line: string): boolean {
  return (
    isTitle(line.replace(/[?？]$/, '')) || isSubsection(line) || isContentsLine(line) || FULL_LINE.test(line)
  );
}

/** Some texts list their titles as items. */
const ITEM = /^\s*[*•-]\s+/;

/** The dots and blanks in front of a page's number make a short title long. */
function linesOf(text: string): string[] {
  return text.split('\n').flatMap(
    (line) =>
      withPlainDots(line)
        .replace(ITEM, '')
        .trim()
        .replace(/\s+/g, ' ')
        .replace(/(?:[.…·] ?){4,}/g, '…') || [],
  );
}

/** How much of a text are sentences: nothing of a list, less than half of a page with a book's imprint and summary. */
export function shareOfSentences(text: string): number {
  const prose = linesOf(text).filter((line) => /[。！？；]|[a-z)\]”%][.!?;](?:\s|$)/.test(line));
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
  /** In reading order, up to the first chapter with a number: those show without it. Lower ones stand further in. */
  titles: { title: string; level: number }[];
}

export function isContentsHeading(line: string): boolean {
  return /^(?:目\s*录(?:\s*contents)?|目\s*次|(?:table of |short |brief )?contents)$/i.test(line.trim());
}

export function findContents(paragraphs: readonly string[]): Contents | null {
  const lines = paragraphs.map(linesOf);
  const place = placeFrom(lines, findNamed(lines), true) ?? placeFrom(lines, findUnnamed(lines), false);
  return place && { ...place, titles: titlesIn(paragraphs.slice(place.start, place.end)) };
}

/** Among the lines up to the first sentence, which also hold the headings above that. */
function placeFrom(
  lines: readonly string[][],
  start: number,
  isNamed: boolean,
): Pick<Contents, 'start' | 'end'> | null {
  const sentence = lines.findIndex((each, at) => at >= start && !each.every(isEntry));
  if (start < 0 || sentence <= start) return null;
  const listed = lines
    .slice(start, sentence)
    .map((each) => each.filter((line) => !isContentsHeading(line)).map(readTitle));
  const paged = lengthWithPages(listed);
  const length = paged || lengthWithoutPages(listed, readTitle(lines[sentence]![0]!));
  const end = start + length;
  const isSure = isNamed && paged > 0;
  return isSure || comeAgain(listed.slice(0, length).flat(), lines.slice(end)) ? { start, end } : null;
}

/** Some programs put a second one behind the text. */
export function withoutLastContents(paragraphs: string[]): string[] {
  const start = paragraphs.findLastIndex((paragraph) =>
    isContentsHeading(paragraph.trim().split('\n', 1)[0]!),
  );
  const lines = paragraphs.slice(Math.max(0, start)).map(linesOf);
  const isContents =
    start > 0 &&
    lines.every((each) => each.every(isEntry)) &&
    lengthWithPages(lines.map((each) => each.map(readTitle))) === lines.length;
  return isContents ? paragraphs.slice(0, start) : paragraphs;
}

/**
 * Most of them, since a title can be spelled in another way. What else looks like titles would be missed. Below the chapters
 * can stand what they are about, which is no title.
 */
function comeAgain(listed: readonly Title[], text: readonly string[][]): boolean {
  const names = new Set(text.flat().map((line) => readTitle(line).name));
  const chapters = listed.filter(isNumberedChapter);
  const titles = chapters.length < SHORTEST_CONTENTS ? listed : chapters;
  return titles.filter(({ name }) => names.has(name)).length > 0.5 * titles.length;
}

/** Chapters can open with a list of their own sections, below their number and title. */
function findNamed(lines: readonly string[][]): number {
  const isChapter = (each: readonly string[]) =>
    each.every(isTitle) && isNumberedChapter(readTitle(each[0] ?? ''));
  return lines.findIndex(
    ([first = ''], at) => isContentsHeading(first) && !lines.slice(Math.max(0, at - 2), at).some(isChapter),
  );
}

const SHORTEST_CONTENTS = 3;

/**
 * Web pages often print none above it. Its titles come again in the text, there without a page. What comes again at once is
 * the title of the book.
 */
function findUnnamed(lines: readonly string[][]): number {
  const sentence = lines.findIndex((each) => !each.every(isTitle));
  const lastPlaces = new Map<string, number>();
  for (const [at, line] of lines.flat().entries()) {
    const { name, hasPage } = readTitle(line);
    if (!hasPage) lastPlaces.set(name, at);
  }
  const listed = lines
    .slice(0, Math.max(0, sentence))
    .flatMap((each, paragraph) => each.map((line) => ({ name: readTitle(line).name, paragraph })))
    .filter(({ name }, at) => (lastPlaces.get(name) ?? 0) >= at + SHORTEST_CONTENTS);
  return listed.length < SHORTEST_CONTENTS ? -1 : listed[0]!.paragraph;
}

/** 0 when only a few of the titles happen to end in a number. */
function lengthWithPages(listed: readonly Title[][]): number {
  const titles = listed.flat();
  const isPaged = titles.filter(({ hasPage }) => hasPage).length > titles.length / 3;
  return isPaged ? 1 + listed.findLastIndex((each) => each.some(({ hasPage }) => hasPage)) : 0;
}

/**
 * Up to the place where the first title comes again, as it can on each slide of a talk. Where it does not, up to the last
 * line before the text, and to the titles before that line that come again.
 */
function lengthWithoutPages(listed: readonly Title[][], next: Title): number {
  const top = listed.findIndex((titles) => titles.length > 0);
  const again = listed.findIndex(([title], at) => at > top && title && title.name === listed[top]![0]!.name);
  if (again > top) return again;
  const names = new Set<string>();
  const isRepeated = listed.map((titles) => {
    const isKnown = titles.every(({ name }) => names.has(name));
    for (const { name } of titles) names.add(name);
    return isKnown;
  });
  // The text can have its heading in its own paragraph.
  let length = names.has(next.name) ? listed.length : Math.max(1, listed.length - 1);
  while (length > 1 && isRepeated[length - 1]) length--;
  return length;
}

function titlesIn(paragraphs: readonly string[]): Contents['titles'] {
  const entries = paragraphs
    .flatMap((paragraph) => paragraph.split('\n'))
    .filter((line) => line.trim() !== '' && !isContentsHeading(line))
    .map((line) => ({ ...readTitle(line.replace(ITEM, '')), level: line.search(/\S/) }));
  const numbered = entries.findIndex(isNumberedChapter);
  const names = new Map<string, number>();
  for (const { name, level } of numbered < 0 ? entries : entries.slice(0, numbered))
    if (!isSubsection(name) && !names.has(name)) names.set(name, level);
  return [...names].map(([title, level]) => ({ title, level }));
}

/** Parts and sections can be counted beside chapters that are not. */
function isNumberedChapter({ name }: Title): boolean {
  return /^(?:第.+?(?:[章讲课]|单元)|(?:chapter|lecture|lesson|unit)[\divxlc])/i.test(name);
}

export function isSubsection(title: string): boolean {
  return /^\d+\.\d/.test(title);
}
