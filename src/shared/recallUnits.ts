/**
 * The pieces of a node's text that are recalled one by one: sentences, list items, headings, table rows, code blocks. The
 * host counts points with them and the canvas masks and lights them, so both cut here.
 */
export interface RecallUnit {
  start: number;
  /** Leaves out closing marks, which stay readable under a mask; `text` keeps them. */
  end: number;
  text: string;
}

const CJK_SENTENCE_ENDS = '。！？；…';
const LATIN_SENTENCE_ENDS = '.!?;';
const CLOSING_MARKS = '」』”’）)】"';

/** "链式地址：冲突的键排成一条链表" says it all; "3:2" and "std::map" are names. */
const CONCLUSION = /(?<=\S)\s*(?:：|:(?=[\s\p{Script=Han}])).*/su;

const FENCE = /^\s{0,3}(```|~~~)/;
const TABLE_RULE = /^[\s|:-]+$/;
const LIST_MARKER = /^\s*([-*+]|\d+[.)])\s+/;
const HEADING_MARKER = /^#{1,6}\s+/;
const QUOTE_PREFIX = /^[\s>]*/;

export function splitRecallUnits(text: string): RecallUnit[] {
  const units: RecallUnit[] = [];
  const add = (start: number, end: number, shown?: string) => {
    const unit = makeRecallUnit(text, start, end, shown);
    if (unit) units.push(unit);
  };

  let codeStart = -1;
  let offset = 0;
  for (const line of text.split('\n')) {
    const start = offset;
    const end = start + line.length;
    offset = end + 1;
    if (FENCE.test(line)) {
      if (codeStart >= 0) add(codeStart, start);
      codeStart = codeStart < 0 ? offset : -1;
    } else if (codeStart < 0 && line.trim() && !(TABLE_RULE.test(line) && line.includes('-'))) {
      const from = start + recallUnitPrefixLength(line);
      if (line.trimStart().startsWith('|')) add(from, end, tableRowText(line));
      else if (LIST_MARKER.test(line) || HEADING_MARKER.test(line)) add(from, end);
      else for (const [first, last] of sentenceRanges(text, from, end)) add(first, last);
    }
  }
  if (codeStart >= 0) add(codeStart, text.length);
  return units;
}

/** What stands before the words of a line: a list or heading marker, else blanks and quotation marks. */
function recallUnitPrefixLength(line: string): number {
  return (LIST_MARKER.exec(line) ?? HEADING_MARKER.exec(line) ?? QUOTE_PREFIX.exec(line))![0].length;
}

function tableRowText(line: string): string {
  return line
    .split('|')
    .map((cell) => cell.trim())
    .filter(Boolean)
    .join(' ');
}

function sentenceRanges(text: string, from: number, end: number): [number, number][] {
  const ranges: [number, number][] = [];
  let start = from;
  for (let i = from; i < end; i = Math.max(i + 1, start)) {
    let cut = i + 1;
    if (CJK_SENTENCE_ENDS.includes(text[i]!)) {
      // "……" is one end: a mark alone is nothing to recall.
      while (cut < end && (CJK_SENTENCE_ENDS + CLOSING_MARKS).includes(text[cut]!)) cut++;
    } else if (!LATIN_SENTENCE_ENDS.includes(text[i]!) || !endsLatinSentence(text, cut, end)) {
      continue;
    }
    ranges.push([start, cut]);
    start = cut;
  }
  if (start < end) ranges.push([start, end]);
  return ranges;
}

function endsLatinSentence(text: string, next: number, end: number): boolean {
  return next >= end || /\s/.test(text[next]!) || CLOSING_MARKS.includes(text[next]!);
}

function makeRecallUnit(text: string, from: number, to: number, shown?: string): RecallUnit | null {
  const piece = text.slice(from, to);
  const trimmed = piece.trim();
  if (!trimmed || shown === '') return null;
  const start = from + piece.length - piece.trimStart().length;
  let length = trimmed.length;
  while (length > 0 && (CJK_SENTENCE_ENDS + CLOSING_MARKS).includes(trimmed[length - 1]!)) length--;
  return { start, end: start + length, text: shown ?? trimmed };
}

export function recallUnitTexts(text: string): string[] {
  return splitRecallUnits(text).map((unit) => unit.text);
}

/** What a node is about, without what its title says of it: until it is recalled, nothing else is shown or said. */
export function coveredTitle(title: string): string {
  return title.replace(CONCLUSION, '');
}
