/** From inline Markdown to spans of one look each, and from spans to lines. */
import type { Token, Tokens } from 'marked';
import { splitGraphemes } from '../text/graphemes.ts';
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
    // A span that fits on a line never breaks, so a text must not fall apart at its escaped characters.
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

/**
 * A span that fits on a line stays whole; a longer one fills each line to the brim. With a marker, the first span
 * begins right beside it, however long it is.
 */
export function wrapSpans(
  spans: readonly TextSpan[],
  width: number,
  indent: number,
  lineHeight: number,
  marker?: TextSpan,
): MarkdownLine[] {
  const lines: MarkdownLine[] = [];
  let current: TextSpan[] = marker ? [marker] : [];
  let x = indent + (marker ? spanAdvance(marker) : 0);
  const closeLine = () => {
    lines.push({
      spans: current,
      indent,
      height: lineHeight,
      hasCodeBg: false,
      continuation: goesOn(lines.at(-1)?.spans, current),
    });
    current = [];
    x = indent;
  };

  for (const [index, span] of spans.entries()) {
    const advance = spanAdvance(span);
    const room = width - (marker && index === 0 ? x : indent);
    if (advance > room && splitGraphemes(span.text).length > 1) {
      let rest = span.text;
      while (rest && x + measureTextWidth(rest, span.font) > width) {
        const piece = leadingPart(rest, span.font, width - x, current.length === 0);
        if (piece) current.push({ ...span, text: piece });
        closeLine();
        rest = rest.slice(piece.length);
      }
      if (!rest) continue;
      current.push({ ...span, text: rest });
      x += measureTextWidth(rest, span.font);
    } else {
      if (x + advance > width && current.length > 0) closeLine();
      current.push(span);
      x += advance;
    }
  }
  if (current.length > 0) closeLine();
  return lines;
}

/** Whether two lines are one text cut between two characters, not at a blank. */
function goesOn(before: readonly TextSpan[] | undefined, after: readonly TextSpan[]): boolean {
  const last = before?.at(-1);
  return last !== undefined && !/\s$/.test(last.text) && !/^\s/.test(after[0]?.text ?? '');
}

/** As many characters as fit, and always one on an empty line, so that every line makes progress. */
function leadingPart(text: string, font: string, room: number, lineIsEmpty: boolean): string {
  let end = 0;
  let width = 0;
  for (const char of splitGraphemes(text)) {
    width += measureTextWidth(char, font);
    if (width > room && !(lineIsEmpty && end === 0)) break;
    end += char.length;
  }
  return text.slice(0, end);
}
