/**
 * Turns a model's answer to an editor task into the result that goes onto the map: every deck screened and in its stored
 * form. An answer that would bring nothing, or take something away, fails the task instead.
 */
import { normalizeSlides, parseDeck, type Slide, type SlideStep, serializeDeck } from '../shared/deck.ts';
import type { SlideChart } from '../shared/deckChart.ts';
import { isRecord, trimmedText } from '../shared/looseValues.ts';
import type { EditorTaskType } from '../shared/records/task.ts';
import { guardDeckMermaid, type MermaidGuardOptions } from './deckMermaidGuard.ts';

/** An answer in the form in which it goes onto a map: `nodes` for a tree, else the texts of one card. */
export type EditorResult = Record<string, unknown>;

/** `storedDeck` is the description that the task's node has now. */
export function finishEditorAnswer(
  taskType: EditorTaskType,
  answer: unknown,
  storedDeck: string,
  options: MermaidGuardOptions,
): Promise<EditorResult> {
  if (taskType !== 'enrich' && taskType !== 'correct') return guardMapResult(answer, options);
  // A node without any lecture takes prose; one that has a lecture must not lose it to a refusal or a cut-off reply.
  const takesProse = taskType === 'enrich' && storedDeck.trim() === '';
  return guardDeckResult(answer, storedDeck, takesProse, options);
}

/** An empty list of nodes is an answer, a missing one is none. */
async function guardMapResult(answer: unknown, options: MermaidGuardOptions): Promise<EditorResult> {
  if (!isRecord(answer) || !Array.isArray(answer.nodes)) {
    throw new Error('这次没有拿到可用的节点，请重试一次');
  }
  return { ...answer, nodes: await guardNodeList(answer.nodes, options) };
}

async function guardDeckResult(
  answer: unknown,
  storedDeck: string,
  takesProse: boolean,
  options: MermaidGuardOptions,
): Promise<EditorResult> {
  const result: EditorResult = isRecord(answer) ? answer : { reply: answer };
  const slides = normalizeSlides(result.slides);
  if (slides) {
    const description = await guardedDeckText(withUnquotedParts(slides, storedDeck), options);
    return { ...result, description };
  }
  const prose = trimmedText(result.reply);
  if (takesProse && isProse(prose)) return { slides: [], description: prose };
  throw new Error('这次没有拿到可用的分页内容，请重试一次');
}

async function guardNodeList(nodes: unknown[], options: MermaidGuardOptions): Promise<unknown[]> {
  const guarded: unknown[] = [];
  for (const node of nodes) {
    if (!isRecord(node)) {
      guarded.push(node);
      continue;
    }
    const children = Array.isArray(node.children) && {
      children: await guardNodeList(node.children, options),
    };
    guarded.push({ ...node, description: await nodeDescription(node, options), ...children });
  }
  return guarded;
}

async function nodeDescription(node: EditorResult, options: MermaidGuardOptions): Promise<string> {
  const slides = normalizeSlides(node.slides);
  if (slides) return guardedDeckText(slides, options);
  return trimmedText(node.description) || trimmedText(node.content);
}

async function guardedDeckText(slides: readonly Slide[], options: MermaidGuardOptions): Promise<string> {
  return serializeDeck(await guardDeckMermaid(slides, options));
}

/**
 * A prompt quotes a lecture without the HTML of its simulations and the axis titles of its charts, so the model can't
 * hand them back. A step that is still spoken in the same words takes over its simulation, a chart its axis titles.
 */
function withUnquotedParts(slides: readonly Slide[], storedDeck: string): readonly Slide[] {
  const stored = parseDeck(storedDeck);
  const simulated = pairSteps(slides, stored, (step, old) => old.simulation && step.say === old.say);
  const charted = pairSteps(slides, stored, (step, old) => isSameChart(step.chart, old.chart));
  const complete = (step: SlideStep): SlideStep => {
    const simulation = step.simulation ?? simulated.get(step)?.simulation;
    const axes = charted.get(step)?.chart;
    const chart = step.chart && {
      ...step.chart,
      xTitle: step.chart.xTitle || (axes?.xTitle ?? ''),
      yTitle: step.chart.yTitle || (axes?.yTitle ?? ''),
    };
    return { ...step, ...(chart && { chart }), ...(simulation && { simulation }) };
  };
  return slides.map((slide) => ({ ...slide, steps: slide.steps.map(complete) }));
}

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

function isProse(reply: string): boolean {
  const text = reply.replace(/^`{3,}[^\n]*\n\s*/, '');
  return text !== '' && !/^(?:[{[]|<response_schema>)/.test(text);
}
