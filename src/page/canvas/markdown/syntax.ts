/** Colours one line of code at a time; only an open block comment passes from line to line. */
import type { CodeColors } from '../theme.ts';
import { type SyntaxProfile, syntaxOf } from './syntaxProfiles.ts';

type CodeClass = Exclude<keyof CodeColors, 'inline'>;

interface CodeToken {
  text: string;
  cls: CodeClass;
}

/**
 * Changed by tokenizeCodeLine: pass one object through the lines of a block, from top to bottom,
 * and a new one for each block.
 */
export interface CodeState {
  inBlockComment: boolean;
}

/**
 * The sticky flag makes these patterns match exactly at lastIndex, which matchAt sets, and not
 * further on.
 */
const IDENTIFIER = /[A-Za-z_$][\w$]*/y;
const ANNOTATION = /@[A-Za-z_$][\w$]*/y;
const NUMBER = /\d[\da-fA-FxXoObB._]*/y;
const SIZED_TYPE = /^(?:int|uint|bytes|float|u|i|f)\d+$/;
const CAPITALISED = /^[A-Z]\w*$/;

/**
 * Tries the classes in a fixed order at each position; the texts of the tokens joined give the
 * line again.
 */
export function tokenizeCodeLine(line: string, language: string | undefined, state: CodeState): CodeToken[] {
  const syntax = syntaxOf(language);
  const tokens: CodeToken[] = [];
  let i = 0;
  // Moves i as well, so every branch of the loop must take at least one character.
  const take = (end: number, cls: CodeClass) => {
    pushCodeToken(tokens, line.slice(i, end), cls);
    i = end;
  };

  while (i < line.length) {
    const opensComment = !state.inBlockComment && syntax.hasBlockComments && line.startsWith('/*', i);
    if (state.inBlockComment || opensComment) {
      const close = line.indexOf('*/', opensComment ? i + 2 : i);
      state.inBlockComment = close < 0;
      take(close < 0 ? line.length : close + 2, 'comment');
      continue;
    }
    if (beginsLineComment(line, i, syntax)) {
      take(line.length, 'comment');
      continue;
    }
    const char = line[i]!;
    if (syntax.quotes.includes(char)) {
      take(stringEnd(line, i), 'string');
      continue;
    }
    const annotation = matchAt(ANNOTATION, line, i);
    if (annotation) {
      take(i + annotation.length, 'type');
      continue;
    }
    const word = matchAt(IDENTIFIER, line, i);
    if (word) {
      const end = i + word.length;
      take(end, classifyWord(word, syntax, line, end));
      continue;
    }
    const number = matchAt(NUMBER, line, i);
    // A character that fits nothing is taken alone as base, which keeps the loop moving.
    take(i + (number.length || 1), number ? 'number' : 'base');
  }
  return tokens;
}

function beginsLineComment(line: string, i: number, { lineComment }: SyntaxProfile): boolean {
  if (!lineComment || !line.startsWith(lineComment, i)) return false;
  // In "a#b" the sign is part of the text; after a blank it opens a comment.
  return lineComment !== '#' || i === 0 || /\s/.test(line[i - 1]!);
}

/** After the closing quote, or at the end of the line when the string stays open. */
function stringEnd(line: string, start: number): number {
  for (let i = start + 1; i < line.length; i++) {
    // Skips the escaped character, so that \" doesn't end the string.
    if (line[i] === '\\') i++;
    else if (line[i] === line[start]) return i + 1;
  }
  return line.length;
}

function matchAt(pattern: RegExp, line: string, i: number): string {
  pattern.lastIndex = i;
  return pattern.exec(line)?.[0] ?? '';
}

function classifyWord(word: string, syntax: SyntaxProfile, line: string, end: number): CodeClass {
  // Keywords go first: "if (" is no call. Types come next, so "uint8(x)" is a type and not a func.
  if (syntax.keywords.has(syntax.caseInsensitive ? word.toLowerCase() : word)) return 'keyword';
  if (SIZED_TYPE.test(word) || CAPITALISED.test(word)) return 'type';
  return /^\s*\(/.test(line.slice(end)) ? 'func' : 'base';
}

/** Neighbours of one class become one token. */
function pushCodeToken(tokens: CodeToken[], text: string, cls: CodeClass): void {
  // An empty text would otherwise leave an empty token.
  if (!text) return;
  const last = tokens.at(-1);
  if (last?.cls === cls) last.text += text;
  else tokens.push({ text, cls });
}
