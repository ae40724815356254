/** Draws the charts of slides, label by label while the slide is narrated. */
import type { SlideChart } from '../../../shared/deckChart.ts';
import { circlePath, strokeWith } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import { fontSizeOf } from '../text/baseline.ts';
import { measureTextWidth } from '../text/width.ts';
import { activeCanvasTheme } from '../theme.ts';
import { CHART_FOCUS_RING, SERIES_COLORS, UNREACHED_ALPHA } from './colors.ts';
import { drawPie } from './pie.ts';
import { CHART_FONT_FAMILY, chartFont, fitTextWithEllipsis, formatChartNumber } from './texts.ts';

type Context = CanvasRenderingContext2D;

const CHART_FONT_SIZE = 12;
const CHART_MIN_FONT_SIZE = 9;
/**
 * Labels below the plot may shrink further than the rest of the chart's text.
 */
const MIN_LABEL_FONT_SIZE = 7;
const CHART_PAD_X = 8;
const CHART_PAD_Y = 6;
const CHART_BAND_HEIGHT = 210;
const GRID_STEPS = 4;
/** The share of a label's slot that its bars fill. */
const BAR_GROUP_SHARE = 0.72;

/**
 * What drawChart needs to know, worked out beforehand from the slide's width.
 */
export interface BandLayout {
  chart: SlideChart;
  /** Wider than the slide's text by the padding on both sides. */
  bandWidth: number;
  bandHeight: number;
  /**
   * Also the source of the other sizes: the drawing functions read the number back with fontSizeOf
   * and derive legend, margins and smaller texts from it.
   */
  font: string;
}

/** The value axis, in grid steps: up from zero, and down from it where there are negative values. */
interface Axis {
  step: number;
  /**
   * Whole steps, and never zero together with `down`, because heightOn divides by their sum.
   */
  up: number;
  down: number;
}

/** How many labels are drawn in full, and which of them the narration has just reached, −1 for none. */
interface Progress {
  count: number;
  latest: number;
}

export function chartBandLayout(chart: SlideChart | null, width: number): BandLayout | null {
  if (!chart || width <= 0) return null;
  const room = width / Math.max(1, chart.labels.length);
  // Below 36 pixels for each label the font is a third of that room, but at least 9: with 30
  // pixels it is 10, with 25 it is 9.
  const size =
    room < 3 * CHART_FONT_SIZE ? Math.max(CHART_MIN_FONT_SIZE, Math.floor(room / 3)) : CHART_FONT_SIZE;
  return {
    chart,
    bandWidth: width + 2 * CHART_PAD_X,
    bandHeight: CHART_BAND_HEIGHT,
    font: chartFont(size),
  };
}

function revealedLabelCount(revealed: number, labelCount: number): number {
  return revealed < 0 ? labelCount : Math.min(revealed, labelCount);
}

/** The first of 1, 2, 5 and 10 times a power of ten that holds the value. */
export function niceAxisMax(value: number): number {
  // Zero and negative values have no usable logarithm.
  if (value <= 0) return 1;
  // For 201 the exponent is 2, the steps are 100, 200, 500 and 1000, and 500 is the first that is
  // large enough.
  const exponent = Math.floor(Math.log10(value));
  // Parsed from text, since 5 × 10⁻² is not 0.05 in floating-point numbers.
  const steps = [1, 2, 5, 10].map((step) => Number(`${step}e${exponent}`));
  return steps.find((step) => step >= value) ?? steps.at(-1)!;
}

function axisOf(chart: SlideChart): Axis {
  const values = chart.series.flatMap((series) => series.values);
  // Zero takes part on both sides, so the axis contains it even if the values are all positive or
  // all negative.
  const [lowest, highest] = [Math.min(0, ...values), Math.max(0, ...values)];
  // The side that reaches further from zero sets the step for both.
  const step = niceAxisMax(Math.max(highest, -lowest)) / GRID_STEPS;
  const down = Math.ceil(-lowest / step);
  // Without negative values the axis keeps its four steps. With 50, 201 and −3 the step is 125,
  // and two steps up and one down are enough.
  return { step, up: down > 0 ? Math.ceil(highest / step) : GRID_STEPS, down };
}

/**
 * The top of the plot stands for `up` steps and its bottom for `down` steps below zero. With four
 * steps of 125 upwards, 250 lies at half the height.
 */
function heightOn({ step, up, down }: Axis, plot: Rect, value: number): number {
  return plot.y + (plot.h * (up - value / step)) / (up + down);
}

/** `revealed` is the number of labels that the narration has reached, −1 for all: what is still to come is faint. */
export function drawChart(context: Context, band: BandLayout, revealed: number, x: number, y: number): void {
  const { chart, bandWidth } = band;
  const theme = activeCanvasTheme();
  const count = revealedLabelCount(revealed, chart.labels.length);
  // Nothing is ringed when the whole chart is shown, nor at 0 revealed, where `count - 1` is −1 as
  // well. A number beyond the labels keeps the ring on the last one.
  const progress = { count, latest: revealed < 0 ? -1 : count - 1 };
  context.fillStyle = theme.chartBg;
  context.fillRect(x, y, bandWidth, CHART_BAND_HEIGHT);
  context.strokeStyle = theme.chartBorder;
  context.lineWidth = 1;
  context.strokeRect(x + 0.5, y + 0.5, bandWidth - 1, CHART_BAND_HEIGHT - 1);
  drawChartHeader(context, band, x, y);

  if (chart.type === 'pie') {
    const top = y + titleBottom(band);
    const height = Math.max(10, y + CHART_BAND_HEIGHT - CHART_PAD_Y - top);
    const plot = { x: x + CHART_PAD_X, y: top, w: bandWidth - 2 * CHART_PAD_X, h: height };
    // Before the first part is reached there is no pie at all. After that drawPie makes the
    // remaining parts faint itself, in one pass.
    if (count > 0) drawPie(context, chart, plot, fontSizeOf(band.font), progress);
    return;
  }

  // Taken over all values, so that nothing jumps while the narration goes on.
  const axis = axisOf(chart);
  const plot = chartPlotArea(band, x, y);
  drawChartAxes(context, band, plot, axis, x, y);
  const drawSeries = chart.type === 'bar' ? drawBarSeries : drawPointSeries;
  // Two passes: first all labels faintly and without a ring, then the reached ones in full on top.
  // With everything reached the first is left out.
  if (count < chart.labels.length) {
    const { globalAlpha } = context;
    // Multiplied, so that a fade set by the caller still counts. It must be back to its old value
    // before the second pass.
    context.globalAlpha = globalAlpha * UNREACHED_ALPHA;
    drawSeries(context, chart, plot, axis, { count: chart.labels.length, latest: -1 });
    context.globalAlpha = globalAlpha;
  }
  drawSeries(context, chart, plot, axis, progress);
}

function titleBottom(band: BandLayout): number {
  return CHART_PAD_Y + (band.chart.title ? fontSizeOf(band.font) + 6 : 2);
}

function drawChartHeader(context: Context, band: BandLayout, x: number, y: number): void {
  const { chart, bandWidth } = band;
  const size = fontSizeOf(band.font);
  const ink = activeCanvasTheme().chartText;
  context.textBaseline = 'top';
  if (chart.title) {
    context.font = `600 ${size}px ${CHART_FONT_FAMILY}`;
    context.fillStyle = ink;
    context.textAlign = 'center';
    const title = fitTextWithEllipsis(context, chart.title, bandWidth - 2 * CHART_PAD_X);
    context.fillText(title, x + bandWidth / 2, y + CHART_PAD_Y);
  }
  // A single series needs no legend, and chartPlotArea leaves room for one under the same
  // condition.
  if (chart.series.length < 2) return;

  const top = y + CHART_PAD_Y + (chart.title ? size + 6 : 0);
  let left = x + 10;
  context.font = chartFont(size - 2);
  context.textAlign = 'left';
  for (const [index, series] of chart.series.entries()) {
    context.fillStyle = seriesColor(index);
    context.fillRect(left, top + 2, size - 2, size - 4);
    // A name takes at most six font sizes, so a long one can't push the others far away.
    const name = fitTextWithEllipsis(context, series.name || `系列${index + 1}`, 6 * size);
    context.fillStyle = ink;
    context.fillText(name, left + size, top);
    // Moves on by the width of the shortened name, measured in the font set before the loop.
    left += size + context.measureText(name).width + 10;
  }
}

function seriesColor(index: number): string {
  return SERIES_COLORS[index % SERIES_COLORS.length]!;
}

function chartPlotArea(band: BandLayout, x: number, y: number): Rect {
  const { chart, bandWidth } = band;
  const size = fontSizeOf(band.font);
  // Measured in the font of the axis numbers. The left margin widens for long numbers but is at
  // least three font sizes.
  const widestValue = Math.max(
    ...chart.series.flatMap((series) =>
      series.values.map((value) => measureTextWidth(formatChartNumber(value), chartFont(size - 2))),
    ),
  );
  const top = y + titleBottom(band) + (chart.series.length > 1 ? size + 4 : 0);
  const left = x + CHART_PAD_X + (chart.yTitle ? 4 : 0) + Math.max(3 * size, widestValue + 6);
  // Counted from the bottom up: padding, the row of labels, the title of the axis if there is one,
  // and a gap of 4. At size 12 without that title the plot ends 188 below the band's top.
  const bottom = y + CHART_BAND_HEIGHT - CHART_PAD_Y - size - (chart.xTitle ? size + 2 : 0) - 4;
  const right = x + bandWidth - CHART_PAD_X - 4;
  // In a very small band the plot still keeps 10 in both directions, so later sizes can't turn
  // negative.
  return { x: left, y: top, w: Math.max(10, right - left), h: Math.max(10, bottom - top) };
}

function drawChartAxes(
  context: Context,
  band: BandLayout,
  plot: Rect,
  axis: Axis,
  x: number,
  y: number,
): void {
  const { chart } = band;
  const theme = activeCanvasTheme();
  const size = fontSizeOf(band.font);
  const middle = plot.x + plot.w / 2;
  context.font = chartFont(size - 2);
  context.textAlign = 'right';
  context.textBaseline = 'middle';
  for (let step = -axis.down; step <= axis.up; step++) {
    const value = step * axis.step;
    // Rounded, so that a line one pixel high doesn't blur over two rows.
    const lineY = Math.round(heightOn(axis, plot, value));
    context.fillStyle = step === 0 ? theme.chartAxis : theme.chartGrid;
    context.fillRect(plot.x, lineY, plot.w, 1);
    context.fillStyle = theme.chartText;
    context.fillText(formatChartNumber(value), plot.x - 5, lineY + 0.5);
  }
  context.fillStyle = theme.chartAxis;
  context.fillRect(plot.x, plot.y, 1, plot.h);

  drawCategoryLabels(context, chart, plot, size - 2);

  // The labels may have shrunk the font, so it is set again. Their centred alignment and top
  // baseline stay on and are what both titles rely on, so drawCategoryLabels must come first.
  context.font = chartFont(size - 2);
  if (chart.xTitle) {
    const title = fitTextWithEllipsis(context, chart.xTitle, plot.w);
    context.fillText(title, middle, y + CHART_BAND_HEIGHT - CHART_PAD_Y - size + 2);
  }
  if (chart.yTitle) {
    const title = fitTextWithEllipsis(context, chart.yTitle, plot.h);
    context.save();
    // After the quarter turn the title reads upwards, which is why it was fitted to the plot's
    // height. A negative y now moves it left: at size 12 it starts at `x + 3`.
    context.translate(x + 13, plot.y + plot.h / 2);
    context.rotate(-Math.PI / 2);
    context.fillText(title, 0, 2 - size);
    context.restore();
  }
}

function drawCategoryLabels(context: Context, chart: SlideChart, plot: Rect, startSize: number): void {
  const slot = plot.w / chart.labels.length;
  let size = startSize;
  const someIsTooWide = () =>
    chart.labels.some((label) => measureTextWidth(label, chartFont(size)) > slot - 4);
  // All labels share one size, lowered until the widest fits its slot or 7 is reached. What is
  // still too wide then gets an ellipsis below.
  while (size > MIN_LABEL_FONT_SIZE && someIsTooWide()) size--;
  context.font = chartFont(size);
  context.fillStyle = activeCanvasTheme().chartText;
  context.textAlign = 'center';
  context.textBaseline = 'top';
  for (const [index, label] of chart.labels.entries()) {
    const center = plot.x + slot * (index + 0.5);
    context.fillText(fitTextWithEllipsis(context, label, slot - 2), center, plot.y + plot.h + 4);
  }
}

function drawBarSeries(
  context: Context,
  chart: SlideChart,
  plot: Rect,
  axis: Axis,
  { count, latest }: Progress,
): void {
  const slot = plot.w / chart.labels.length;
  const groupWidth = slot * BAR_GROUP_SHARE;
  const barWidth = groupWidth / chart.series.length;
  const width = Math.max(1, barWidth - 2);
  const zero = heightOn(axis, plot, 0);
  context.strokeStyle = CHART_FOCUS_RING;
  context.lineWidth = 1.5;
  for (const [index, series] of chart.series.entries()) {
    context.fillStyle = seriesColor(index);
    for (const [label, value] of series.values.slice(0, count).entries()) {
      const end = heightOn(axis, plot, value);
      // With a slot of 100 and two series the group is 72 wide and starts at 14, and the second
      // bar starts at 50. Bars are drawn 2 narrower than their share, which leaves a gap.
      const left = plot.x + slot * label + (slot - groupWidth) / 2 + barWidth * index;
      // A negative value ends below the zero line, so its bar starts at zero and hangs down.
      const [top, height] = [Math.min(zero, end), Math.abs(end - zero)];
      context.fillRect(left, top, width, height);
      // Half the line width outwards, so the ring touches the bar without covering it.
      if (label === latest) context.strokeRect(left - 0.75, top - 0.75, width + 1.5, height + 1.5);
    }
  }
}

function drawPointSeries(
  context: Context,
  chart: SlideChart,
  plot: Rect,
  axis: Axis,
  { count, latest }: Progress,
): void {
  // Types other than bar and pie come here, and only a line chart joins its points.
  const asLine = chart.type === 'line';
  const slot = plot.w / chart.labels.length;
  const radius = asLine ? 3 : 4;
  for (const [index, series] of chart.series.entries()) {
    const points = series.values.slice(0, count).map((value, label) => ({
      x: plot.x + slot * (label + 0.5),
      y: heightOn(axis, plot, value),
    }));
    context.strokeStyle = seriesColor(index);
    context.fillStyle = seriesColor(index);
    if (asLine && points.length > 1) {
      context.lineWidth = 2;
      context.lineJoin = 'round';
      context.beginPath();
      // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
      for (const point of points) context.lineTo(point.x, point.y);
      context.stroke();
    }
    for (const point of points) {
      circlePath(context, point.x, point.y, radius);
      context.fill();
    }
    // With `latest` at −1 there is no such point, and the ring is left out.
    const focus = points[latest];
    if (!focus) continue;
    circlePath(context, focus.x, focus.y, radius + 2);
    strokeWith(context, CHART_FOCUS_RING, 1.5);
  }
}
