/** From inline Markdown to spans of one look each, and from spans to lines. */
import type { Token, Tokens } from 'marked';
import { fontSizeOf } from '../text/baseline.ts';
import { splitGraphemes } from '../text/graphemes.ts';
import { belongTogether, outerMarks } from '../text/marks.ts';
import { measureTextWidth } from '../text/width.ts';
import type { MarkdownLine, TextSpan } from './model.ts';
import {
  MD_COLORS,
  MD_FONT_BOLD,
  MD_FONT_BOLD_ITALIC,
  MD_FONT_CODE,
  MD_FONT_ITALIC,
  MD_FONT_NORMAL,
} from './style.ts';

export function inlineTokensToSpans(tokens: readonly Token[], font: string, color: string): TextSpan[] {
  const spans: TextSpan[] = [];
  let afterEscape = false;
  for (const token of tokens) {
    const added = spansOf(token, font, color);
    const isEscape = token.type === 'escape';
    const last = spans.at(-1);
    // A short span never breaks, so a text must not fall apart at its escaped characters.
    if ((isEscape || afterEscape) && last && added[0] && sameLook(last, added[0])) {
      last.text += added.shift()!.text;
    }
    spans.push(...added);
    afterEscape = isEscape;
  }
  return spans;
}

function sameLook(a: TextSpan, b: TextSpan): boolean {
  return a.font === b.font && a.color === b.color && a.isCode === b.isCode;
}

function spansOf(token: Token, font: string, color: string): TextSpan[] {
  switch (token.type) {
    case 'text':
    case 'paragraph':
      if (token.tokens) return inlineTokensToSpans(token.tokens, font, color);
      return textSpan((token as Tokens.Text).text || token.raw, font, color);
    case 'escape':
      return textSpan((token as Tokens.Escape).text, font, color);
    case 'br':
      return [{ text: '\n', font, color }];
    case 'strong': {
      const isBody = font === MD_FONT_NORMAL || font === MD_FONT_ITALIC;
      return inlineTokensToSpans(token.tokens ?? [], boldOf(font), isBody ? MD_COLORS.emphasis : color);
    }
    case 'em':
      return inlineTokensToSpans(token.tokens ?? [], italicOf(font), color);
    case 'codespan': {
      const text = (token as Tokens.Codespan).text;
      return text ? [{ text, font: MD_FONT_CODE, color: MD_COLORS.code.inline, isCode: true }] : [];
    }
    case 'del': {
      const muted = MD_COLORS.muted;
      return inlineTokensToSpans(token.tokens ?? [], font, color).map((span) => ({ ...span, color: muted }));
    }
    case 'link':
      return inlineTokensToSpans(token.tokens ?? [], font, MD_COLORS.link);
    default:
      return [];
  }
}

function textSpan(text: string, font: string, color: string): TextSpan[] {
  return text ? [{ text, font, color }] : [];
}

function boldOf(font: string): string {
  return font.startsWith('italic') ? MD_FONT_BOLD_ITALIC : MD_FONT_BOLD;
}

function italicOf(font: string): string {
  return font.includes(' 600 ') ? MD_FONT_BOLD_ITALIC : MD_FONT_ITALIC;
}

export function spanAdvance(span: TextSpan): number {
  return span.advance ?? measureTextWidth(span.text, span.font);
}

export function spansWidth(spans: readonly TextSpan[]): number {
  return spans.reduce((width, span) => width + spanAdvance(span), 0);
}

/** What is never cut: a span that fits on a line, or a word, a number or a character of a longer one. */
interface Piece {
  span: TextSpan;
  text: string;
  width: number;
}

/** So many letters make a term, which goes to the next line as a whole. */
const TERM_LETTERS = 8;

/**
 * A short span stays whole; a longer one fills each line, without tearing a number apart. Marks stay with the text to
 * which they belong, also across spans. With a marker, the first span begins right beside it, however long it is.
 */
export function wrapSpans(
  spans: readonly TextSpan[],
  width: number,
  indent: number,
  lineHeight: number,
  marker?: TextSpan,
): MarkdownLine[] {
  const lines: MarkdownLine[] = [];
  let current: Piece[] = marker ? [pieceOf(marker, marker.text)] : [];
  const end = () => current.reduce((x, piece) => x + piece.width, indent);
  const closeLine = () => {
    const spans = joinPieces(current);
    const continuation = goesOn(lines.at(-1)?.spans, spans);
    lines.push({ spans, indent, height: lineHeight, hasCodeBg: false, continuation });
  };

  let x = end();
  for (const piece of piecesOf(spans, width - indent, width - x)) {
    if (x + piece.width > width && current.length > 0) {
      const carried = current.splice(breakBefore(piece, current));
      closeLine();
      current = carried;
      x = end();
    }
    current.push(piece);
    x += piece.width;
  }
  if (current.length > 0) closeLine();
  return lines;
}

function piecesOf(spans: readonly TextSpan[], room: number, firstRoom: number): Piece[] {
  return spans.flatMap((span, index) => {
    // Marks at the ends go with the spans beside this one, and leave it where it is.
    const [closers, inner, openers] = span.isCode ? ['', span.text, ''] : outerMarks(span.text);
    const whole = pieceOf(span, inner);
    const width = whole.width + widthOfMarkBefore(spans[index + 1]);
    const isTerm = whole.width <= TERM_LETTERS * fontSizeOf(span.font);
    const staysWhole = isTerm && width <= (index === 0 ? firstRoom : room);
    return [
      ...charactersOf(span, closers),
      ...(staysWhole ? [whole] : wordsOf(span, inner, room)),
      ...charactersOf(span, openers),
    ].filter((piece) => piece.text);
  });
}

/** The mark with which a span begins must fit on the line of the text before it. */
function widthOfMarkBefore(next: TextSpan | undefined): number {
  const [mark] = next && !next.isCode ? outerMarks(next.text)[0] : '';
  return mark ? measureTextWidth(mark, next!.font) : 0;
}

function pieceOf(span: TextSpan, text: string): Piece {
  return { span, text, width: measureTextWidth(text, span.font) };
}

/** Words, numbers and what stands at them in formulas: "1,600r", "H₂O". */
const WORD = /((?:[\p{Script=Latin}\p{Script=Greek}\p{N}.,%⁺⁻₊₋]\p{M}*)+)/u;

/** Code is cut at its blanks: its signs belong to the words. */
const CODE_WORD = /(\S+)/;

/** Words that fit on a line, and all else as characters. */
function wordsOf(span: TextSpan, text: string, room: number): Piece[] {
  return text.split(span.isCode ? CODE_WORD : WORD).flatMap((part, index) => {
    const word = index % 2 === 1 && pieceOf(span, part);
    return word && word.width <= room ? [word] : charactersOf(span, part);
  });
}

function charactersOf(span: TextSpan, text: string): Piece[] {
  return splitGraphemes(text).map((char) => pieceOf(span, char));
}

/** How much of a full line stays on it: all, or less when its end belongs to what comes next. */
function breakBefore(next: Piece, line: readonly Piece[]): number {
  let end = line.length;
  let after = next;
  while (end > 0 && belongTogether(endCode(line[end - 1]!, -1), endCode(after, 0))) after = line[--end]!;
  // A line of nothing but marks is cut anywhere.
  return end || line.length;
}

/** The code of the first or the last character. Signs in code are no marks. */
function endCode({ span, text }: Piece, at: 0 | -1): number {
  return span.isCode ? Number.NaN : text.charCodeAt(at === 0 ? 0 : text.length - 1);
}

/** Makes spans again of the pieces of a line. */
function joinPieces(pieces: readonly Piece[]): TextSpan[] {
  const spans: TextSpan[] = [];
  let last: TextSpan | undefined;
  for (const { span, text } of pieces) {
    if (span === last) spans.at(-1)!.text += text;
    else spans.push({ ...span, text });
    last = span;
  }
  return spans;
}

/** Whether two lines are one text cut between two characters, not at a blank. */
function goesOn(before: readonly TextSpan[] | undefined, after: readonly TextSpan[]): boolean {
  const last = before?.at(-1);
  return last !== undefined && !/\s$/.test(last.text) && !/^\s/.test(after[0]?.text ?? '');
}
