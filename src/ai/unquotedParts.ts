import { parseDeck, type Slide, type SlideStep } from '../shared/deck.ts';
import type { SlideChart } from '../shared/deckChart.ts';

/**
 * A prompt quotes a lecture without the HTML of its simulations, the axis titles of its charts and what only a newer
 * version of the program knows, so the model can't hand them back. A step that is still spoken in the same words takes
 * over what was left out, a chart its axis titles.
 */
export function withUnquotedParts(slides: readonly Slide[], storedDeck: string): readonly Slide[] {
  const stored = parseDeck(storedDeck);
  const spoken = pairSteps(slides, stored, (step, old) => hasUnquoted(old) && step.say === old.say);
  const charted = pairSteps(slides, stored, (step, old) => isSameChart(step.chart, old.chart));
  const complete = (step: SlideStep): SlideStep => {
    const axes = charted.get(step)?.chart;
    const chart = step.chart && {
      ...step.chart,
      xTitle: step.chart.xTitle || (axes?.xTitle ?? ''),
      yTitle: step.chart.yTitle || (axes?.yTitle ?? ''),
    };
    return { ...unquoted(spoken.get(step)), ...step, ...(chart && { chart }) };
  };
  return slides.map((slide) => ({ ...slide, steps: slide.steps.map(complete) }));
}

function unquoted(old?: SlideStep): Partial<SlideStep> {
  const { say, light, chart, ...parts } = old ?? {};
  return parts;
}

const hasUnquoted = (old: SlideStep) => Object.keys(unquoted(old)).length > 0;

/** Gives each step the stored one that it continues: one of the same slide first, then any that is left. */
function pairSteps(
  slides: readonly Slide[],
  stored: readonly Slide[],
  continues: (step: SlideStep, old: SlideStep) => unknown,
): Map<SlideStep, SlideStep> {
  const left = stored.map((slide) => [...slide.steps]);
  const pairs = new Map<SlideStep, SlideStep>();
  const take = (step: SlideStep, from: SlideStep[] = []) => {
    const index = pairs.has(step) ? -1 : from.findIndex((old) => continues(step, old));
    if (index >= 0) pairs.set(step, from.splice(index, 1)[0]!);
  };
  slides.forEach((slide, index) => {
    for (const step of slide.steps) take(step, left[index]);
  });
  for (const step of slides.flatMap((slide) => slide.steps)) {
    for (const steps of left) take(step, steps);
  }
  return pairs;
}

/** A correction changes a chart's title, its labels or its values; where two of them differ, it is another chart. */
function isSameChart(chart?: SlideChart, old?: SlideChart): boolean {
  if (!chart || !old) return false;
  const parts = ({ title, labels, series }: SlideChart) =>
    [title, labels, series.map(({ values }) => values)].map((part) => JSON.stringify(part));
  const before = parts(old);
  return parts(chart).filter((part, index) => part === before[index]).length >= 2;
}
