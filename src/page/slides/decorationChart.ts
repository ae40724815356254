import type { SlideChart } from '../../shared/deckChart.ts';
import { chartBandLayout, drawChart } from '../canvas/chart/chart.ts';
import { activeCanvasTheme } from '../canvas/theme.ts';

/** How much wider than the given width a chart's band comes out; it has to fit its container. */
const BAND_MARGINS = 16;
const ORDINARY_TYPE = 16;

/** What a chart container shows; it is drawn again only when one of these changes. */
interface ChartCanvasState {
  chart: SlideChart;
  /** Revealed labels; below 0 means all. */
  count: number;
  width: number;
  ratio: number;
  theme: unknown;
}

const chartCanvasStates = new WeakMap<Element, ChartCanvasState>();

export function renderChartCanvas(container: Element, chart: SlideChart | null, count: number): void {
  const shown = chartCanvasStates.get(container);
  if (!chart) {
    if (shown) container.replaceChildren();
    chartCanvasStates.delete(container);
    return;
  }
  // Drawn for a page of ordinary letters, then enlarged with the type around it.
  const scale = (Number.parseFloat(getComputedStyle(container).fontSize) || ORDINARY_TYPE) / ORDINARY_TYPE;
  const width = container.clientWidth / scale;
  const state = {
    chart,
    count,
    width,
    ratio: (window.devicePixelRatio || 1) * scale,
    theme: activeCanvasTheme(),
  };
  const sameSize = shown?.chart === chart && shown.width === width && shown.ratio === state.ratio;
  if (sameSize && shown.count === count && shown.theme === state.theme) return;

  const band = chartBandLayout(chart, Math.max(0, width - BAND_MARGINS));
  // A container that is not laid out yet is drawn at a later call.
  if (!band) return;
  const canvas = (sameSize && container.querySelector('canvas')) || document.createElement('canvas');
  if (canvas.parentElement !== container) container.replaceChildren(canvas);
  canvas.className = 'qo-chart-canvas';
  canvas.style.width = `${band.bandWidth * scale}px`;
  canvas.style.height = `${band.bandHeight * scale}px`;
  // Setting the size also clears the canvas.
  canvas.width = Math.round(band.bandWidth * state.ratio);
  canvas.height = Math.round(band.bandHeight * state.ratio);
  const context = canvas.getContext('2d');
  if (!context) return;
  context.scale(state.ratio, state.ratio);
  drawChart(context, band, count, 0, 0);
  chartCanvasStates.set(container, state);
}
