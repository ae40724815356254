/** Knows an item of a list by the mark with which its line begins. */

const BULLET = /^[•●○■□▪▫◆◇▶➢➤‣✓✔]/;
/** Also the beginning of many other lines: a sentence goes on behind a dash, or with a name like "A. Smith". */
const DASH = /^[-–*·](?=\s|$)/;
const NUMBER =
  /^(?:[（(]?(?:\d{1,2}|[a-z]|[ivx]{2,5}|[一二三四五六七八九十]{1,3})(?:[)）]|[.．、](?![\d一二三四五六七八九十]))|[①-⑳])/i;
/** One follows the other. */
const NUMERALS = 'abcdefghijklmnopqrstuvwxyz ①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳ 一二三四五六七八九十';

/** "•", "3." or "（二）"; empty when the line begins with none. */
export function markOf(line: string): string {
  return [BULLET, DASH, NUMBER].map((mark) => mark.exec(line)?.[0] ?? '').join('');
}

/** `first` is the line with which the paragraph above begins. */
export function beginsItem(line: string, first: string, isNewSentence: boolean): boolean {
  const mark = markOf(line);
  return mark !== '' && (isNewSentence || BULLET.test(mark) || isNext(mark, markOf(first)));
}

function isNext(mark: string, last: string): boolean {
  const [[sign, number], [lastSign, lastNumber]] = [mark, last].map(readMark) as [Mark, Mark];
  return sign === lastSign && (sign === mark || number === lastNumber + 1);
}

type Mark = [signs: string, number: number];

function readMark(mark: string): Mark {
  const numeral = /[\p{L}\p{N}]+/u.exec(mark)?.[0] ?? '';
  return [mark.replace(numeral, ''), Number(numeral) || NUMERALS.indexOf(numeral.toLowerCase())];
}
