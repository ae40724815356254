/*
 * Checks axis ends, number texts, shortened texts and whole drawings of charts on a context that
 * paints nothing. The recorder keeps a list of fills, strokes and texts, each with the colour it
 * had and whether it was faint, and the chart tests filter that list. Values go through
 * validateChartSpec, chartBandLayout and drawChart in turn, so a change in one of these steps can
 * show here.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { validateChartSpec } from '../../../shared/deckChart.ts';
import { useSquareFont } from '../text/measurer.fixture.ts';
import { activeCanvasTheme } from '../theme.ts';
import { chartBandLayout, drawChart, niceAxisMax } from './chart.ts';
import { CHART_FOCUS_RING, SERIES_COLORS } from './colors.ts';
import { fitTextWithEllipsis, formatChartNumber } from './texts.ts';

beforeAll(useSquareFont);

// A value that is itself a step stays, as 200 does, while 201 moves on to 500. toBe compares
// exactly, so 0.05 must come out without a rounding error.
it.each([
  [0, 1],
  [-5, 1],
  [7, 10],
  [200, 200],
  [201, 500],
  [0.03, 0.05],
  [1000, 1000],
])('an axis for %d ends at %d', (value, max) => expect(niceAxisMax(value)).toBe(max));

it.each([
  [350_000_000, '3.5亿'],
  [25_000, '2.5万'],
  [20_000, '2万'],
  [150.7, '151'],
  [9.8765, '9.88'],
  [0.5, '0.5'],
  [-0.001, '0'],
  [-20_000, '-2万'],
])('%d reads %s', (value, text) => expect(formatChartNumber(value)).toBe(text));

/** Notes what is drawn with which colour. */
function recorder() {
  const drawn: { kind: string; color: string; text?: string; rect?: number[]; faint: boolean }[] = [];
  // Reads the alpha at the moment of drawing, since drawChart changes it between its passes.
  const note = (kind: string, color: string, more = {}) =>
    void drawn.push({ kind, color, faint: context.globalAlpha < 1, ...more });
  const context = {
    globalAlpha: 1,
    fillStyle: '',
    strokeStyle: '',
    // Counts code points, so an emoji made of two UTF-16 units is 6 wide like any other character.
    measureText: (text: string) => ({ width: Array.from(text).length * 6 }),
    fillRect: (...rect: number[]) => note('bar', context.fillStyle, { rect }),
    strokeRect: (...rect: number[]) => note('ring', context.strokeStyle, { rect }),
    fillText: (text: string) => note('text', context.fillStyle, { text }),
    fill: () => note('dot', context.fillStyle),
    stroke: () => note('line', context.strokeStyle),
    beginPath() {},
    arc() {},
    lineTo() {},
    closePath() {},
    // Nothing is brought back here, so `faint` is only right if the drawing code resets the alpha
    // itself.
    save() {},
    restore() {},
    translate() {},
    rotate() {},
  };
  return { drawn, context: context as unknown as CanvasRenderingContext2D };
}

function drawnOf(type: string, values: number[], revealed: number) {
  const { drawn, context } = recorder();
  const labels = values.map((_, index) => `类${index}`);
  const chart = validateChartSpec({ type, labels, series: [{ name: '', values }] });
  drawChart(context, chartBandLayout(chart, 600)!, revealed, 0, 0);
  return drawn;
}

describe('a chart', () => {
  const count = (kind: string, color: string, revealed: number, type = 'bar') =>
    drawnOf(type, [50, 201, 3], revealed).filter(
      (each) => each.kind === kind && each.color === color && !each.faint,
    ).length;

  it('is faint where the narration has yet to come, and rings what it has just reached', () => {
    const bars = [0, 1, 2, 9, -1].map((revealed) => count('bar', SERIES_COLORS[0]!, revealed));
    expect(bars).toEqual([0, 1, 2, 3, 3]);
    // The faint pass draws three bars, then the one reached bar is drawn in full over the first of
    // them.
    const all = drawnOf('bar', [50, 201, 3], 1).filter((each) => each.color === SERIES_COLORS[0]);
    expect(all.map((each) => each.faint)).toEqual([true, true, true, false]);
    const rings = [0, 1, 2, -1].map((revealed) => count('ring', CHART_FOCUS_RING, revealed));
    expect(rings).toEqual([0, 1, 1, 0]);
  });

  it('keeps its axis while it grows', () => {
    const texts = (revealed: number) =>
      drawnOf('bar', [50, 201, 3], revealed).flatMap((each) => each.text ?? []);
    // The largest value, 201, gives an axis up to 500 in four steps of 125, also while only 50 is
    // reached.
    expect(texts(1)).toEqual(['0', '125', '250', '375', '500', '类0', '类1', '类2']);
    expect(texts(1)).toEqual(texts(-1));
  });

  it.each([
    [
      [-0.2, -0.9, 1],
      ['-1', '-0.75', '-0.5', '-0.25', '0', '0.25', '0.5', '0.75', '1'],
    ],
    [
      [50, 201, -3],
      ['-125', '0', '125', '250'],
    ],
    [
      [-7, -2],
      ['-7.5', '-5', '-2.5', '0'],
    ],
  ])('with the values %j hangs the negative ones from zero', (values, ticks) => {
    const drawn = drawnOf('bar', values, -1);
    expect(drawn.flatMap((each) => each.text ?? []).slice(0, ticks.length)).toEqual(ticks);
    // The zero line comes before the upright axis, which has the same colour, so the first match
    // is the one wanted.
    const [axis] = drawn.filter((each) => each.color === activeCanvasTheme().chartAxis);
    const bars = drawn.filter((each) => each.color === SERIES_COLORS[0]);
    const zero = axis!.rect![1]!;
    for (const [index, { rect }] of bars.entries()) {
      const [, top, , height] = rect as [number, number, number, number];
      // A bar above zero ends at the line and one below starts there. The line is rounded to a
      // whole pixel and the bars are not, hence the tolerance.
      expect(Math.abs((values[index]! < 0 ? top : top + height) - zero)).toBeLessThan(1);
      expect(height / (bars[0]!.rect![3]! / Math.abs(values[0]!))).toBeCloseTo(Math.abs(values[index]!));
    }
  });

  it('draws a single point without a line', () => {
    expect(count('line', SERIES_COLORS[0]!, 1, 'line')).toBe(0);
    expect(count('line', SERIES_COLORS[0]!, 2, 'line')).toBe(1);
  });

  it('has smaller labels when there are many', () => {
    const chart = validateChartSpec({
      type: 'bar',
      labels: Array(12).fill('类'),
      series: [{ name: '', values: Array(12).fill(1) }],
    });
    // Each label has 300 / 12 = 25 pixels, a third of which is 8 after rounding down, so the
    // smallest size, 9, applies. The width grows by 8 on both sides.
    expect(chartBandLayout(chart, 300)).toMatchObject({ bandWidth: 316, bandHeight: 210 });
    expect(chartBandLayout(chart, 300)?.font).toMatch(/^400 9px/);
    expect(chartBandLayout(chart, 0)).toBeNull();
  });
});

it('shortens a text between whole characters', () => {
  const { context } = recorder();
  // A width of 18 holds three characters, one of them the ellipsis.
  expect(fitTextWithEllipsis(context, '一二三四五', 18)).toBe('一二…');
  expect(fitTextWithEllipsis(context, '🚀🚀🚀🚀', 18)).toBe('🚀🚀…');
  expect(fitTextWithEllipsis(context, '一二三', 5)).toBe('');
  expect(fitTextWithEllipsis(context, '一二三', 18)).toBe('一二三');
});
