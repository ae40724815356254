/** Fenced blocks: a diagram, or code broken to the card's width and coloured. */
import type { Tokens } from 'marked';
import { diagramKindOfFence } from '../../diagrams/ascii.ts';
import { diagramHasError, diagramSvgSize, ensureDiagramRendered } from '../../diagrams/cache.ts';
import { codeToFit } from '../../diagrams/downwards.ts';
import { splitGraphemes } from '../text/graphemes.ts';
import { measureTextWidth } from '../text/width.ts';
import { asciiDiagramBlocks } from './asciiDiagram.ts';
import { fitIntoBox } from './images.ts';
import type { MarkdownBlock, MarkdownLine, RevealRange, TextSpan } from './model.ts';
import {
  MD_CODE_INDENT,
  MD_CODE_LINE_HEIGHT,
  MD_CODE_RIGHT_PAD,
  MD_COLORS,
  MD_FONT_CODE,
  MD_MERMAID_DEFAULT_HEIGHT,
  MD_MERMAID_DEFAULT_WIDTH,
  MD_MERMAID_INDENT,
  MD_MERMAID_MAX_HEIGHT,
  MD_MERMAID_SMALLEST_SCALE,
} from './style.ts';
import { type CodeState, tokenizeCodeLine } from './syntax.ts';

/** Drawing a diagram takes longer than a frame, so it waits until the card has opened. */
const DIAGRAM_DELAY_MS = 400;
/** A line may break after these, never after an opening bracket. */
const CODE_BREAK_CHARS = new Set(' \t,;)]}>=<+-*/%&|^');

export function fenceBlocks(token: Tokens.Code, width: number): MarkdownBlock[] {
  const kind = diagramKindOfFence(token.lang ?? '', token.text);
  if (kind === 'ascii') return asciiDiagramBlocks(token.text, width);
  const code = token.text.trim();
  if (kind === 'mermaid' && !diagramHasError(code)) return [mermaidBlock(code, width)];
  return [codeBlock(token, width)];
}

/** Until the drawing is there, a placeholder keeps room for it. */
function mermaidBlock(source: string, width: number): MarkdownBlock {
  const room = width - 2 * MD_MERMAID_INDENT;
  const code = codeToFit(source, MD_MERMAID_SMALLEST_SCALE, room, MD_MERMAID_MAX_HEIGHT);
  setTimeout(ensureDiagramRendered, DIAGRAM_DELAY_MS, code);
  const size = diagramSvgSize(code) ?? {
    width: MD_MERMAID_DEFAULT_WIDTH,
    height: MD_MERMAID_DEFAULT_HEIGHT,
  };
  return {
    lines: [],
    marginTop: 8,
    marginBottom: 8,
    diagram: {
      kind: 'mermaid',
      code,
      ...fitIntoBox(size, room, MD_MERMAID_MAX_HEIGHT),
      indent: MD_MERMAID_INDENT,
    },
  };
}

function codeBlock(token: Tokens.Code, width: number): MarkdownBlock {
  const usable = Math.max(measureTextWidth('0', MD_FONT_CODE), width - MD_CODE_INDENT - MD_CODE_RIGHT_PAD);
  const colors = MD_COLORS.code;
  const state: CodeState = { inBlockComment: false };
  const lines: MarkdownLine[] = [];
  const reveal: RevealRange[] = [];
  for (const source of token.text.split('\n')) {
    reveal.push({ from: lines.length, text: source });
    for (const piece of breakCodeLine(source || ' ', MD_FONT_CODE, usable)) {
      const spans = tokenizeCodeLine(piece.text, token.lang, state).map(
        ({ text, cls }): TextSpan => ({ text, font: MD_FONT_CODE, color: colors[cls], isCode: true }),
      );
      lines.push({
        spans,
        indent: MD_CODE_INDENT,
        height: MD_CODE_LINE_HEIGHT,
        hasCodeBg: true,
        continuation: piece.continuation,
      });
    }
  }
  return { lines, marginTop: 8, marginBottom: 8, reveal };
}

interface CodePiece {
  text: string;
  /** The break before this piece fell inside the code, not on a blank. */
  continuation: boolean;
}

/** Cuts after the last good place to break on each full line, else anywhere. */
function breakCodeLine(line: string, font: string, width: number): CodePiece[] {
  const pieces: CodePiece[] = [];
  let start = 0;
  let taken = 0;
  let breakAt = 0;
  let takenAtBreak = 0;
  const cutAt = (end: number) => {
    const before = pieces.at(-1);
    const continuation = before !== undefined && !/\s$/.test(before.text);
    pieces.push({ text: line.slice(start, end), continuation });
    start = end;
  };

  let end = 0;
  for (const char of splitGraphemes(line)) {
    const advance = measureTextWidth(char, font);
    while (taken + advance > width && end > start) {
      taken = breakAt > start ? taken - takenAtBreak : 0;
      cutAt(breakAt > start ? breakAt : end);
    }
    end += char.length;
    taken += advance;
    if (CODE_BREAK_CHARS.has(char)) {
      breakAt = end;
      takenAtBreak = taken;
    }
  }
  cutAt(line.length);
  return pieces;
}
