/**
 * Narration cut into subtitle lines. Each line is also what the speech service is asked for and what its audio is stored
 * under, so host and page must cut alike.
 */
import { joinSpeech } from './speechText.ts';

const SUBTITLE_TARGET_CHARS = 40;
const SUBTITLE_MAX_CHARS = 60;
const SENTENCE_END_MARKS = '。！？!?…';
const CLOSING_QUOTE_MARKS = '”’』」）)】"';
const OPENING_BRACKETS = '（(【〔「『《〈[{｛';
const CLOSING_BRACKETS = '）)】〕」』》〉]}｝';

const isDigit = (char: string | undefined) => char !== undefined && char >= '0' && char <= '9';

export function splitSubtitles(text: string | null | undefined): string[] {
  const lines: string[] = [];
  let line = '';
  for (const sentence of splitSentences((text ?? '').replace(/\s+/g, ' '))) {
    if (line && line.length + sentence.length > SUBTITLE_TARGET_CHARS) {
      lines.push(line);
      line = '';
    }
    line = line ? joinSpeech(line, sentence) : sentence;
  }
  if (line) lines.push(line);
  return lines.flatMap((each) =>
    each.length > SUBTITLE_MAX_CHARS ? splitLongSentence(each, SUBTITLE_MAX_CHARS) : each,
  );
}

function splitSentences(text: string): string[] {
  const sentences: string[] = [];
  let start = 0;
  for (let i = 0; i < text.length; i++) {
    // "……" and "?!" are one end: a mark alone can't be spoken.
    if (!isSentenceEnd(text, i) || (i + 1 < text.length && isSentenceEnd(text, i + 1))) continue;
    const cut = skipClosingQuotes(text, i);
    pushTrimmed(sentences, text.slice(start, cut));
    start = cut;
  }
  pushTrimmed(sentences, text.slice(start));
  return sentences;
}

function isSentenceEnd(text: string, position: number): boolean {
  const char = text[position]!;
  if (SENTENCE_END_MARKS.includes(char)) return true;
  if (char !== '.') return false;
  const next = text[position + 1];
  return next === undefined || /\s/.test(next) || CLOSING_QUOTE_MARKS.includes(next);
}

/** Cuts at the strongest mark outside brackets; a text without marks stays whole. */
export function splitLongSentence(text: string, max: number): string[] {
  const depths = bracketDepths(text);
  const pieces: string[] = [];
  let start = 0;
  while (text.length - start > max) {
    const at = strongestBreak(text, start, max, depths) ?? firstBreak(text, start + max, depths);
    if (at === undefined) break;
    const cut = skipClosingQuotes(text, at);
    pushTrimmed(pieces, text.slice(start, cut));
    start = cut;
  }
  pushTrimmed(pieces, text.slice(start));
  return pieces;
}

function strongestBreak(text: string, start: number, length: number, depths: number[]): number | undefined {
  let best: number | undefined;
  let bestStrength = 0;
  for (let i = start + length - 1; i >= start && bestStrength < 3; i--) {
    const strength = breakStrength(text, i, depths);
    if (strength > bestStrength) {
      best = i;
      bestStrength = strength;
    }
  }
  return best;
}

function firstBreak(text: string, from: number, depths: number[]): number | undefined {
  for (let i = from; i < text.length; i++) if (breakStrength(text, i, depths) > 0) return i;
  return undefined;
}

function breakStrength(text: string, position: number, depths: number[]): 0 | 1 | 2 | 3 {
  if (isSentenceEnd(text, position)) return 3;
  if (depths[position] !== 0) return 0;
  const char = text[position]!;
  if (char === '；' || char === ';') return 2;
  const isComma = char === '，' || char === ',';
  return isComma && !(isDigit(text[position - 1]) && isDigit(text[position + 1])) ? 1 : 0;
}

/** For every character the number of brackets around it, its own included. */
function bracketDepths(text: string): number[] {
  let depth = 0;
  return text.split('').map((char) => {
    if (OPENING_BRACKETS.includes(char)) depth++;
    const here = depth;
    if (CLOSING_BRACKETS.includes(char) && depth > 0) depth--;
    return here;
  });
}

function skipClosingQuotes(text: string, position: number): number {
  let end = position + 1;
  while (end < text.length && CLOSING_QUOTE_MARKS.includes(text[end]!)) end++;
  return end;
}

function pushTrimmed(list: string[], piece: string): void {
  const trimmed = piece.trim();
  if (trimmed) list.push(trimmed);
}

/** How long a line takes to speak, for lines without audio and for timing ahead of it. */
export function estimateSpeechMs(line: string | null | undefined): number {
  return Math.min(90_000, 600 + 240 * (line ?? '').length);
}

export function estimateNarrationSeconds(say: string): number {
  const ms = splitSubtitles(say).reduce((sum, line) => sum + estimateSpeechMs(line), 0);
  return Math.max(1, Math.round(ms / 1000));
}
