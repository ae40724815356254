/*
 * Draws one series as a ring of parts, with a legend in one or more columns to its right. The
 * sizes are settled first, so that ring and legend together sit in the middle of the plot. Both
 * loops then go by the same index, which ties a part to its label, its colour and its faintness.
 * The context's own alpha is read before them and is the base for both.
 */
import type { SlideChart } from '../../../shared/deckChart.ts';
import { strokeWith } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import { activeCanvasTheme } from '../theme.ts';
import { CHART_FOCUS_RING, UNREACHED_ALPHA, WIDE_CHART_PALETTE } from './colors.ts';
import { chartFont, fitTextWithEllipsis } from './texts.ts';

/**
 * Canvas angles start at the right, so a quarter turn back is the top.
 */
const TOP = -Math.PI / 2;
const HOLE = 0.56;
const LEGEND_GAP = 28;
const ROW_HEIGHT = 18;
const SWATCH = 9;
const MAX_COLUMN_WIDTH = 200;
/** Narrower columns have room for the labels only. */
const MIN_SHARE_COLUMN_WIDTH = 90;

/** A ring with its legend beside it. */
export function drawPie(
  context: CanvasRenderingContext2D,
  chart: SlideChart,
  plot: Rect,
  fontSize: number,
  { count, latest }: { count: number; latest: number },
): void {
  const theme = activeCanvasTheme();
  // Only the first series is shown, and a negative value counts as nothing.
  const values = chart.series[0]!.values.map((value) => Math.max(0, value));
  const total = values.reduce((sum, value) => sum + value, 0);
  // Twelve labels need 216 pixels, so in a plot 196 high they form two columns of six.
  const columns = Math.ceil((values.length * ROW_HEIGHT) / plot.h);
  const rows = Math.ceil(values.length / columns);
  const radius = Math.min(plot.h / 2 - 6, plot.w / 5);
  const columnWidth = Math.min(MAX_COLUMN_WIDTH, (plot.w - 2 * radius - LEGEND_GAP) / columns);
  const left = plot.x + (plot.w - 2 * radius - LEGEND_GAP - columnWidth * columns) / 2;
  const center = { x: left + radius, y: plot.y + plot.h / 2 };

  const ring = (from: number, to: number, grow = 0) => {
    context.beginPath();
    context.arc(center.x, center.y, radius + grow, from, to);
    // The inner edge runs backwards, which closes the path into a band. `grow` widens it on both
    // edges.
    context.arc(center.x, center.y, radius * HOLE - grow, to, from, true);
    context.closePath();
  };
  ring(0, 2 * Math.PI);
  context.fillStyle = theme.chartGrid;
  context.fill();

  const { globalAlpha } = context;
  const alphaOf = (index: number) => globalAlpha * (index < count ? 1 : UNREACHED_ALPHA);
  let angle = TOP;
  // Without a positive value no part is drawn, which avoids dividing by zero, and the plain ring
  // stays.
  for (const [index, value] of total > 0 ? values.entries() : []) {
    context.globalAlpha = alphaOf(index);
    const end = angle + (value / total) * 2 * Math.PI;
    ring(angle, end);
    context.fillStyle = partColor(index);
    context.fill();
    strokeWith(context, theme.slideBg, 1.5);
    if (index === latest) {
      ring(angle, end, 1.5);
      strokeWith(context, CHART_FOCUS_RING, 1.5);
    }
    angle = end;
  }

  const legendX = left + 2 * radius + LEGEND_GAP;
  const legendY = center.y - (rows * ROW_HEIGHT) / 2;
  context.font = chartFont(fontSize - 1);
  context.textBaseline = 'middle';
  for (const [index, label] of chart.labels.entries()) {
    // Fills column by column: with six rows, index 7 is second in the second column.
    const x = legendX + Math.floor(index / rows) * columnWidth;
    const y = legendY + ((index % rows) + 0.5) * ROW_HEIGHT;
    context.globalAlpha = alphaOf(index);
    context.fillStyle = partColor(index);
    context.fillRect(x, y - SWATCH / 2, SWATCH, SWATCH);
    // Only the swatch is faint, the texts are not.
    context.globalAlpha = globalAlpha;
    const showsShare = total > 0 && columnWidth >= MIN_SHARE_COLUMN_WIDTH;
    // Number drops a trailing zero, so a quarter reads 25% and a third 33.3%.
    const share = showsShare ? `${Number(((values[index]! / total) * 100).toFixed(1))}%` : '';
    const shareWidth = share ? context.measureText(share).width + 14 : 0;
    context.fillStyle = theme.chartText;
    context.textAlign = 'left';
    const text = fitTextWithEllipsis(context, label, columnWidth - SWATCH - 7 - 12 - shareWidth);
    context.fillText(text, x + SWATCH + 7, y + 0.5);
    context.textAlign = 'right';
    context.fillText(share, x + columnWidth - 12, y + 0.5);
  }
}

function partColor(index: number): string {
  return WIDE_CHART_PALETTE[index % WIDE_CHART_PALETTE.length]!;
}
