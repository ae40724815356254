import { cutText } from './cutText.ts';
import { isRecord } from './looseValues.ts';
import { renderMathAsText } from './mathText.ts';

export const CHART_TYPES = ['bar', 'line', 'pie', 'scatter'] as const;
const CHART_TITLE_MAX_CHARS = 40;
export const CHART_MAX_LABELS = 16;
export const CHART_LABEL_MAX_CHARS = 24;
export const CHART_MAX_SERIES = 4;

/** A data chart that a step of a slide lays out beside the text. */
export interface SlideChart {
  readonly type: (typeof CHART_TYPES)[number];
  readonly title: string;
  readonly labels: readonly string[];
  readonly series: readonly ChartSeries[];
  /** Both axis titles are empty for a pie. */
  readonly xTitle: string;
  readonly yTitle: string;
}

interface ChartSeries {
  readonly name: string;
  /** One value for each label. */
  readonly values: readonly number[];
}

/** The chart that a value describes, or null: half a chart would show wrong data. */
export function validateChartSpec(value: unknown): SlideChart | null {
  if (!isRecord(value)) return null;
  const type = CHART_TYPES.find((each) => each === value.type);
  const labels = cleanList(value.labels, CHART_MAX_LABELS, (label) =>
    cleanChartText(label, CHART_LABEL_MAX_CHARS, true),
  );
  if (!type || !labels) return null;

  const series = cleanList(value.series, CHART_MAX_SERIES, (each) => cleanSeries(each, labels.length));
  if (!series || (type === 'pie' && series.length !== 1)) return null;

  const title = cleanChartText(value.title, CHART_TITLE_MAX_CHARS, false);
  const xTitle = cleanChartText(value.xTitle ?? value.x_title, CHART_TITLE_MAX_CHARS, false);
  const yTitle = cleanChartText(value.yTitle ?? value.y_title, CHART_TITLE_MAX_CHARS, false);
  if (title === null || xTitle === null || yTitle === null) return null;

  const hasAxes = type !== 'pie';
  return { type, title, labels, series, xTitle: hasAxes ? xTitle : '', yTitle: hasAxes ? yTitle : '' };
}

function cleanSeries(value: unknown, length: number): ChartSeries | null {
  if (!isRecord(value) || !Array.isArray(value.values) || value.values.length !== length) return null;
  const name = cleanChartText(value.name, CHART_TITLE_MAX_CHARS, false);
  const values = value.values.map((each) => (typeof each === 'string' && each.trim() ? Number(each) : each));
  return name !== null && values.every(Number.isFinite) ? { name, values } : null;
}

function cleanList<T>(value: unknown, max: number, clean: (entry: unknown) => T | null): T[] | null {
  if (!Array.isArray(value) || value.length === 0 || value.length > max) return null;
  const cleaned: T[] = [];
  for (const entry of value) {
    const each = clean(entry);
    if (each === null) return null;
    cleaned.push(each);
  }
  return cleaned;
}

/** One line of at most `max` characters, or null for an invalid text. Only strict texts must be there and fit. */
export function cleanChartText(value: unknown, max: number, strict: boolean): string | null {
  if (value !== undefined && value !== null && typeof value !== 'string') return null;
  const text = (value ?? '').replace(/\s+/g, ' ').trim();
  if (strict) return text && text.length <= max ? text : null;
  return cutText(text, max);
}

/** A label can outgrow its limit when its math is written out; then the chart stays as it was. */
export function chartMathToText(chart: SlideChart): SlideChart {
  const converted = validateChartSpec({
    ...chart,
    title: renderMathAsText(chart.title),
    labels: chart.labels.map(renderMathAsText),
    series: chart.series.map((each) => ({ ...each, name: renderMathAsText(each.name) })),
    xTitle: renderMathAsText(chart.xTitle),
    yTitle: renderMathAsText(chart.yTitle),
  });
  return converted ?? chart;
}
