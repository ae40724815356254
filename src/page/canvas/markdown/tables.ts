/** Tables: columns fitted to the card, or plain lines when even the narrowest columns are too wide. */
import type { Tokens } from 'marked';
import { measureTextWidth } from '../text/width.ts';
import type { MarkdownBlock, MarkdownLine, RevealRange, TextSpan } from './model.ts';
import { inlineTokensToSpans, spansWidth, wrapSpans } from './spans.ts';
import {
  MD_COLORS,
  MD_FONT_BOLD,
  MD_FONT_NORMAL,
  MD_LINE_HEIGHT,
  MD_TABLE_COLUMN_GAP,
  MD_TABLE_INDENT,
  MD_TABLE_MIN_COLUMN,
} from './style.ts';

type Alignment = Tokens.TableCell['align'];
type Row = TextSpan[][];

export function tableBlocks(token: Tokens.Table, width: number): MarkdownBlock[] {
  const columnCount = token.header.length || (token.rows[0]?.length ?? 0);
  if (columnCount === 0) return [];
  const header = token.header.map((cell) => cellSpans(cell, MD_FONT_BOLD, MD_COLORS.heading));
  const body = token.rows.map((row) => row.map((cell) => cellSpans(cell, MD_FONT_NORMAL, MD_COLORS.normal)));
  const rows: Row[] = header.length > 0 ? [header, ...body] : body;

  const natural = Array.from({ length: columnCount }, (_, column) =>
    Math.max(MD_TABLE_MIN_COLUMN, ...rows.map((row) => spansWidth(row[column] ?? []))),
  );
  const gaps = MD_TABLE_COLUMN_GAP * (columnCount - 1);
  const widths = fitColumns(natural, width - MD_TABLE_INDENT - gaps);
  return [widths ? gridBlock(rows, widths, token.align) : plainBlock(rows, width)];
}

function cellSpans(cell: Tokens.TableCell, font: string, color: string): TextSpan[] {
  return inlineTokensToSpans(cell.tokens, font, color);
}

/** Natural widths when there is room for them, else shares of it; null when the narrowest columns are too wide. */
function fitColumns(natural: readonly number[], available: number): number[] | null {
  const naturalSum = sum(natural);
  if (naturalSum <= available) return [...natural];
  const floor = Math.max(MD_TABLE_MIN_COLUMN, measureTextWidth('四字', MD_FONT_NORMAL));
  const widths = natural.map((width) => Math.max(floor, Math.floor((width * available) / naturalSum)));

  let excess = sum(widths) - available;
  for (const column of widestFirst(widths)) {
    if (excess <= 0) break;
    const given = Math.min(excess, widths[column]! - floor);
    widths[column]! -= given;
    excess -= given;
  }
  if (excess > 0) return null;

  let free = -excess;
  for (const column of widestFirst(natural)) {
    const taken = Math.min(free, Math.max(0, natural[column]! - widths[column]!));
    widths[column]! += taken;
    free -= taken;
  }
  return widths;
}

function widestFirst(widths: readonly number[]): number[] {
  return widths.map((_, column) => column).sort((a, b) => widths[b]! - widths[a]!);
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, each) => total + each, 0);
}

function gridBlock(rows: Row[], widths: number[], align: readonly Alignment[]): MarkdownBlock {
  const lines: MarkdownLine[] = [];
  const rowEnds: number[] = [];
  const reveal: RevealRange[] = [];
  for (const row of rows) {
    // A cell's text stays in one piece here, also when the cell has several lines.
    reveal.push({ from: lines.length, text: row.flatMap((cell) => cell.map((span) => span.text)).join('') });
    lines.push(...rowLines(row, widths, align));
    rowEnds.push(lines.length - 1);
  }
  let right = 0;
  const columnXs = widths.slice(0, -1).map((width, column) => {
    right += width;
    return right + MD_TABLE_COLUMN_GAP * column + MD_TABLE_COLUMN_GAP / 2;
  });
  return {
    lines,
    marginTop: 8,
    marginBottom: 8,
    reveal,
    tableGrid: {
      indent: MD_TABLE_INDENT,
      width: sum(widths) + MD_TABLE_COLUMN_GAP * (widths.length - 1),
      columnXs,
      headerLines: rowEnds[0]! + 1,
      rowEnds,
    },
  };
}

function rowLines(row: Row, widths: number[], align: readonly Alignment[]): MarkdownLine[] {
  const cells = widths.map((width, column) => wrapSpans(row[column] ?? [], width, 0, MD_LINE_HEIGHT));
  const height = Math.max(1, ...cells.map((cell) => cell.length));
  return Array.from({ length: height }, (_, index) => {
    const spans: TextSpan[] = [];
    for (const [column, cell] of cells.entries()) {
      const text = cell[index]?.spans ?? [];
      const free = widths[column]! - spansWidth(text);
      const lead = cell.length === 1 ? free * leadShare(align[column]) : 0;
      const isLast = column === widths.length - 1;
      if (lead > 0) spans.push(filler(lead));
      spans.push(...text);
      if (!isLast && free - lead > 0) spans.push(filler(free - lead));
      if (!isLast) spans.push(filler(MD_TABLE_COLUMN_GAP));
    }
    return { spans, indent: MD_TABLE_INDENT, height: MD_LINE_HEIGHT, hasCodeBg: false };
  });
}

function leadShare(align: Alignment | undefined): number {
  if (align === 'center') return 0.5;
  return align === 'right' ? 1 : 0;
}

function filler(advance: number): TextSpan {
  return { text: '', font: MD_FONT_NORMAL, color: MD_COLORS.normal, advance };
}

function plainBlock(rows: Row[], width: number): MarkdownBlock {
  const separator: TextSpan = { text: '  |  ', font: MD_FONT_NORMAL, color: MD_COLORS.muted };
  const lines = rows.flatMap((row) => {
    const spans = row.flatMap((cell, column) => (column > 0 ? [separator, ...cell] : cell));
    return wrapSpans(spans, width, MD_TABLE_INDENT, MD_LINE_HEIGHT);
  });
  return { lines, marginTop: 8, marginBottom: 8 };
}
