/** Drawings made of characters: every character keeps to its column, whatever the font, or their lines would not meet. */
import { asciiDiagramLines, fitFontSize } from '../../diagrams/ascii.ts';
import { splitGraphemes } from '../text/graphemes.ts';
import { measureTextWidth } from '../text/width.ts';
import type { MarkdownBlock, TextSpan } from './model.ts';
import {
  MD_ASCII_FONT_SIZE,
  MD_ASCII_LINE_HEIGHT,
  MD_CODE_INDENT,
  MD_COLORS,
  MD_MONO_FAMILY,
} from './style.ts';

/** Chinese, Japanese and Korean text, full-width forms and emoji. */
const TWO_COLUMNS =
  /^(?:[\u1100-\u115f\u2e80-\u303e\u3041-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]|\p{Emoji_Presentation})/u;

export function asciiDiagramBlocks(text: string, width: number): MarkdownBlock[] {
  const lines = asciiDiagramLines(text);
  if (lines.length === 0) return [];
  const columnWidth = measureTextWidth('0', fontOf(MD_ASCII_FONT_SIZE));
  const widest = Math.max(...lines.map(columnCount)) * columnWidth;
  const font = fontOf(fitFontSize(widest, width - MD_CODE_INDENT, MD_ASCII_FONT_SIZE));
  return [
    {
      lines: lines.map((line) => ({
        spans: columnSpans(line || ' ', font),
        indent: MD_CODE_INDENT,
        height: MD_ASCII_LINE_HEIGHT,
        hasCodeBg: true,
      })),
      marginTop: 8,
      marginBottom: 8,
      diagram: { kind: 'ascii', lines },
    },
  ];
}

function fontOf(size: number): string {
  return `normal 400 ${size}px ${MD_MONO_FAMILY}`;
}

function columnsOf(char: string): number {
  return TWO_COLUMNS.test(char) ? 2 : 1;
}

function columnCount(line: string): number {
  return splitGraphemes(line).reduce((count, char) => count + columnsOf(char), 0);
}

/** Characters that fill their columns exactly run together in one span; each other one gets a span of its own. */
function columnSpans(line: string, font: string): TextSpan[] {
  const columnWidth = measureTextWidth('0', font);
  const color = MD_COLORS.diagram;
  const spans: TextSpan[] = [];
  let run: TextSpan | null = null;
  for (const char of splitGraphemes(line)) {
    const advance = columnsOf(char) * columnWidth;
    const isExact = Math.abs(measureTextWidth(char, font) - advance) < 0.01;
    if (isExact && run) {
      run.text += char;
      run.advance! += advance;
      continue;
    }
    const span: TextSpan = { text: char, font, color, isCode: true, advance };
    spans.push(span);
    run = isExact ? span : null;
  }
  return spans;
}
