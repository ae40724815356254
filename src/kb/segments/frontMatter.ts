/** What stands in a book beside its chapters: some of it is no text, the rest is too slight for a lesson of its own. */
import { log } from '../../shared/log.ts';
import { isList, readTitle, shareOfSentences } from '../chunks/contents.ts';
import { isChapterHeading } from '../chunks/sections.ts';
import { estimateTokens } from '../chunks/tokens.ts';
import { type DocumentChapter, lengthOf, withTitle } from '../parse/document.ts';

const oneOf = (...words: string[]) => new RegExp(`^(?:${words.join('|')})(?:（\\d+）)?$`, 'i');
const LIST = oneOf('(?:tableof)?contents|(?:list|index)of.+|(?:general)?index|.{0,6}(?:目录|索引)');
const COVER = oneOf('cover|封面|titlepage|书名页|扉页|copyright|出版信息|版权页|版权信息');
const PREFACE = oneOf(
  'abstract|摘要|preface|前言|序言|acknowled(?:ge?)?ments|致谢|dedication|题献',
  'messageto(?:students|teachers)|abouttheauthor|关于作者|references|bibliography|参考文献',
  '(?:foot|end)?notes|注释|脚注|尾注',
);
/** A chapter of its own, but also the last heading that is known of many papers. */
const INTRODUCTION = oneOf('introduction|引言|绪论');

/** Shorter ones teach nothing by themselves: half-titles, captions, exercises without a text. */
export const SHORTEST_LESSON = 300;
/** About five. What is longer is a text, whatever it is called. */
const FEW_PAGES_TOKENS = 4000;

/**
 * All text of a document in chapters that each give a lesson. What is too slight for one stands before the next chapter, at
 * the end behind the last. Slides can do without sentences: of a talk no list is left out.
 */
export function joinSlightChapters(chapters: readonly DocumentChapter[], isTalk = false): DocumentChapter[] {
  const total = lengthOf(chapters);
  const groups: Group[] = [];
  let open: Group = { chapters: [], main: [] };
  for (const chapter of chapters.map((each) => withoutMisnomer(each, total))) {
    const isFewPages = estimateTokens(chapter.content) <= FEW_PAGES_TOKENS;
    const isFirst = groups.length + open.chapters.length === 0;
    if (!isTalk && isNoText(chapter, isFewPages, isFirst)) {
      const { title, content } = chapter;
      log.info(`[LearningService] Skip front matter segment "${title}" (${content.length} chars)`);
      continue;
    }
    open.chapters.push(chapter);
    if (!isFewPages || !isPreface(chapter, isFirst && !isTalk)) open.main.push(chapter);
    if (lengthOf(open.main) < SHORTEST_LESSON) continue;
    groups.push(open);
    open = { chapters: [], main: [] };
  }
  if (groups.length > 0) groups.at(-1)!.chapters.push(...open.chapters);
  else groups.push(open);
  return groups.map(joinGroup).filter(({ content }) => content.length >= SHORTEST_LESSON);
}

interface Group {
  chapters: DocumentChapter[];
  /** Those that make a lesson of them. */
  main: DocumentChapter[];
}

/** A heading like "Introduction" can be the last one that was found. Then it says nothing about the text below it. */
function withoutMisnomer(chapter: DocumentChapter, total: number): DocumentChapter {
  const { title, content } = chapter;
  const { name, hasPage } = readTitle(title);
  const isFrontMatter = [PREFACE, INTRODUCTION, LIST].some((names) => names.test(name)) || hasPage;
  return isFrontMatter && content.length > total / 2
    ? { title: '', content: `${title}\n\n${content}`.trim() }
    : chapter;
}

function isPreface({ title, content }: DocumentChapter, isFirst: boolean): boolean {
  if (title === '' || PREFACE.test(readTitle(title).name)) return true;
  // A title page, also with a summary and a table of contents that no heading announces.
  const isTitlePage = isList(content) || (/©|^目\s*录$/m.test(content) && shareOfSentences(content) < 0.7);
  return isFirst && !isChapterHeading(title) && isTitlePage;
}

function isNoText({ title, content }: DocumentChapter, isFewPages: boolean, isFirst: boolean): boolean {
  const { name } = readTitle(title);
  if (COVER.test(name)) return isFewPages;
  // A chapter about databases can be called so too.
  if (LIST.test(name)) return isList(content);
  if (!isFirst || isChapterHeading(title)) return false;
  const isTitlePage = content.length < SHORTEST_LESSON && isList(content);
  const isImprint = isFewPages && /\bISBN\b|图书在版编目/.test(content) && shareOfSentences(content) < 0.5;
  return isTitlePage || isImprint;
}

function joinGroup({ chapters, main }: Group): DocumentChapter {
  const [first = { title: '', content: '' }, ...others] = chapters;
  if (others.length === 0) return first;
  const [longest = first] = main.toSorted((a, b) => b.content.length - a.content.length);
  return { ...longest, content: chapters.map(withTitle).join('\n\n').trim() };
}
