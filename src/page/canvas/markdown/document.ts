/** Lays out a Markdown text for one width: its blocks, and where each line lies. */
import { markdownTokens } from '../../ui/markdown/parser.ts';
import { baselineIn, fontSizeOf } from '../text/baseline.ts';
import { layoutMarkdownBlocks } from './blocks.ts';
import type { LineBox, MarkdownBlock, MarkdownLayout, MarkdownLine, RevealRange, SpanBox } from './model.ts';
import { spanAdvance } from './spans.ts';
import { MD_TABLE_ROW_INSET } from './style.ts';

export function layoutMarkdownDocument(
  markdown: string,
  width: number,
  groups: (readonly string[])[] = [],
): MarkdownLayout {
  const blocks = layoutMarkdownBlocks(markdownTokens(markdown), width);
  attachRevealRanges(blocks);
  const lineBoxes: LineBox[] = [];
  let y = 0;
  for (const block of blocks) {
    y += block.marginTop + pictureHeight(block);
    // The rules of a table's grid run between its rows when these lie a little higher.
    const lift = block.tableGrid ? MD_TABLE_ROW_INSET : 0;
    for (const line of block.lines) {
      lineBoxes.push(lineBox(line, y - lift));
      y += line.height;
    }
    y += block.marginBottom;
  }
  return { blocks, totalHeight: y, lineCount: lineBoxes.length, lineBoxes, groups };
}

/** The height of a block that is a picture instead of lines. */
function pictureHeight({ image, diagram }: MarkdownBlock): number {
  if (image) return image.height;
  return diagram?.kind === 'mermaid' ? diagram.height : 0;
}

function lineBox(line: MarkdownLine, y: number): LineBox {
  const boxes: SpanBox[] = [];
  let x = line.indent;
  for (const span of line.spans) {
    const width = spanAdvance(span);
    if (span.text) boxes.push({ text: span.text, x, width, font: span.font, color: span.color });
    x += width;
  }
  // Spans of several fonts share one baseline.
  const fontSize = Math.max(...line.spans.map((span) => fontSizeOf(span.font)));
  const baseline = y + baselineIn(line.height, fontSize);
  return { y, height: line.height, baseline, boxes, text: boxes.map((box) => box.text).join('') };
}

/** What lights up together: a row of a table, a line of an ASCII diagram or of code, any other block as a whole. */
function attachRevealRanges(blocks: MarkdownBlock[]): void {
  for (const block of blocks) {
    if (block.lines.length > 0) block.reveal ??= revealRanges(block);
  }
}

function revealRanges({ lines, diagram }: MarkdownBlock): RevealRange[] {
  const texts = lines.map(lineText);
  if (diagram) return texts.map((text, from) => ({ from, text }));
  return [{ from: 0, text: joinLineTexts(lines, texts, 0, lines.length) }];
}

function lineText(line: MarkdownLine): string {
  return line.spans
    .map((span) => span.text)
    .join('')
    .trim();
}

/** One blank stands between lines, except where a text was cut inside: a phrase must be found across the cut. */
function joinLineTexts(
  lines: readonly MarkdownLine[],
  texts: readonly string[],
  from: number,
  to: number,
): string {
  let joined = '';
  for (let i = from; i < to; i++) {
    joined += i > from && !lines[i]!.continuation ? ` ${texts[i]}` : texts[i];
  }
  return joined;
}
