/**
 * The slide deck that a node keeps in its `description`: slides with a body for the eye and steps for the ear. Every
 * producer of slides (models, the deck editor, stored text) passes through the normalisers here.
 */
import { chartMathToText, type SlideChart, validateChartSpec } from './deckChart.ts';
import { trimmedText } from './looseValues.ts';
import { MARKDOWN_LINK, MARKDOWN_PICTURE } from './markdownLinks.ts';
import { renderMathAsText } from './mathText.ts';
import type { LightNode, MindmapNode } from './records/mindmap.ts';
import { markdownToSpeechText, speechGap } from './speechText.ts';
import { rememberByText } from './textMemory.ts';

const DECK_FORMAT_VERSION = 1;
/** What stored deck text begins with; any other text is Markdown. */
const DECK_TEXT_PREFIX = '{"__deck"';
const SIMULATION_MAX_CHARS = 200 * 1024;
const MARKDOWN_SLIDE_MAX_CHARS = 600;

/** Decks are shared between their readers and never changed in place. */
export interface Slide {
  readonly title: string;
  /** Markdown. */
  readonly body: string;
  /** The says of the steps, joined. */
  readonly narration: string;
  readonly steps: readonly SlideStep[];
}

/** What a newer version of the program has put on a step stays there unseen. */
export interface SlideStep {
  readonly say: string;
  /** Phrases of the slide that are lit while the step is spoken. */
  readonly light: readonly string[];
  readonly chart?: SlideChart;
  readonly simulation?: SlideSimulation;
}

export interface SlideSimulation {
  /** A self-contained HTML document. */
  readonly html: string;
}

/** Anything that may hold a slide: a `Slide`, a model's answer, an editor's draft. */
type SlideLike = { readonly [key in keyof Slide]?: unknown };

/** The decks of a large map. */
const KEPT_DECKS_CHARS = 20_000_000;

/** Takes no null: a page holds one where a deck is still to come, and that is no empty deck. */
export const parseDeck = rememberByText(readDeck, KEPT_DECKS_CHARS);

/** For those who keep something smaller than the deck; everyone else asks `parseDeck`. */
export function readDeck(description: string): readonly Slide[] {
  const text = description.trim();
  return text.startsWith(DECK_TEXT_PREFIX) ? parseStoredDeck(text) : markdownToSlides(text);
}

export function hasItsDeck(node: LightNode): node is MindmapNode {
  return node.description !== null;
}

/** The slides of a node on a page's copy of the map. Whoever reads them has waited for the deck. */
export function slidesOf(node: LightNode): readonly Slide[] {
  if (!hasItsDeck(node)) throw new Error(`The deck of node ${node.id} is still to come`);
  return parseDeck(node.description);
}

/** A deck that can't be read has no slides: its JSON must never show up as a slide's text. */
function parseStoredDeck(text: string): Slide[] {
  let stored: { __deck?: unknown; slides?: unknown };
  try {
    stored = JSON.parse(text);
  } catch {
    return [];
  }
  return stored.__deck === DECK_FORMAT_VERSION ? (normalizeSlides(stored.slides) ?? []) : [];
}

/** The text to store, or the empty text when no slide holds anything. */
export function serializeDeck(slides: readonly SlideLike[]): string {
  const stored = slides.map(storedSlideForm).filter((slide) => slide.body || slide.narration || slide.title);
  return stored.length > 0 ? JSON.stringify({ __deck: DECK_FORMAT_VERSION, slides: stored }) : '';
}

function storedSlideForm(slide: SlideLike) {
  const steps = normalizeSteps(slide.steps) ?? stepsFromNarration(trimmedText(slide.narration));
  return {
    title: trimmedText(slide.title),
    body: trimmedText(slide.body),
    narration: narrationOfSteps(steps),
    steps: steps.map(storedStepForm),
  };
}

function storedStepForm({ simulation, ...step }: SlideStep) {
  return { ...step, ...(simulation && { simulation: simulation.html }) };
}

/** What to store for a given description: Markdown becomes a deck, a deck stays as it is. */
export function descriptionToDeckText(description: string | null | undefined): string {
  const text = (description ?? '').trim();
  return text.startsWith(DECK_TEXT_PREFIX) ? text : serializeDeck(markdownToSlides(text));
}

export function normalizeSlides(value: unknown): Slide[] | null {
  if (!Array.isArray(value)) return null;
  const slides = value.map(normalizeSlide).filter((slide) => slide !== null);
  return slides.length > 0 ? slides : null;
}

function normalizeSlide(value: unknown): Slide | null {
  if (typeof value !== 'object' || value === null) return null;
  const slide: SlideLike = value;
  const title = trimmedText(slide.title);
  const body = trimmedText(slide.body);
  const steps =
    normalizeSteps(slide.steps) ??
    stepsFromNarration(trimmedText(slide.narration) || markdownToSpeechText(body) || title);
  return steps.length > 0 || body || title ? finalizeSlide(title, body, steps) : null;
}

function normalizeSteps(value: unknown): SlideStep[] | null {
  if (!Array.isArray(value)) return null;
  const steps: SlideStep[] = [];
  for (const entry of value) {
    const say = trimmedText(entry?.say);
    if (!say) continue;
    const { say: _, light, chart: givenChart, simulation: givenSimulation, ...newer } = entry;
    const chart = validateChartSpec(givenChart);
    const simulation = normalizeSimulation(givenSimulation);
    steps.push({
      say,
      light: normalizeLight(light),
      ...(chart && { chart }),
      ...(simulation && { simulation }),
      ...newer,
    });
  }
  return steps.length > 0 ? steps : null;
}

/** The phrases of a text or of lists of texts, however deep: models nest them freely. */
export function normalizeLight(value: unknown): string[] {
  const phrases: string[] = [];
  const pending = [value];
  while (pending.length > 0) {
    const next = pending.pop();
    if (Array.isArray(next)) {
      for (let i = next.length - 1; i >= 0; i--) pending.push(next[i]);
    } else if (typeof next === 'string') {
      for (const phrase of next.split(/[,，;；]/).map(cleanLightPhrase)) if (phrase) phrases.push(phrase);
    }
  }
  return phrases;
}

/** A phrase as the slide shows it, without its Markdown marks. */
export function cleanLightPhrase(text: string): string {
  const shown = renderMathAsText(text.trim()).replace(MARKDOWN_PICTURE, '$1').replace(MARKDOWN_LINK, '$1');
  return withoutMarks(shown).trim();
}

/** Without what makes a text bold, struck through or code. Code itself may hold these marks, as in "x**2". */
export function withoutMarks(text: string): string {
  return text.replace(/[*_~]{2}|`/g, '');
}

export function normalizeSimulation(value: unknown): SlideSimulation | null {
  const html = trimmedText(
    typeof value === 'string' ? value : (value as SlideSimulation | null | undefined)?.html,
  );
  return html && html.length <= SIMULATION_MAX_CHARS ? { html } : null;
}

export function stepsFromNarration(narration: string): SlideStep[] {
  return narration ? [{ say: narration, light: [] }] : [];
}

export function narrationOfSteps(steps: readonly SlideStep[]): string {
  return steps
    .map(({ say }, i) => (i > 0 ? speechGap(steps[i - 1]!.say, say) + say : say))
    .join('')
    .replace(/\s+/g, ' ')
    .trim();
}

/** Writes the math out and joins the narration. */
function finalizeSlide(title: string, body: string, steps: readonly SlideStep[]): Slide {
  const finished = steps.map((step) => ({
    ...step,
    say: renderMathAsText(step.say),
    ...(step.chart && { chart: chartMathToText(step.chart) }),
  }));
  return {
    title: renderMathAsText(title),
    body: renderMathAsText(body),
    narration: narrationOfSteps(finished),
    steps: finished,
  };
}

/** Reads any other text as slides of some 600 characters, cut between paragraphs. */
export function markdownToSlides(text: string): Slide[] {
  return packBlocks(markdownBlocks(text)).map((slide) =>
    finalizeSlide(leadingHeading(slide), slide, stepsFromNarration(markdownToSpeechText(slide))),
  );
}

/** The text of the heading that a Markdown text begins with, or empty. */
export function leadingHeading(markdown: string): string {
  return (/^#{1,6}[^\S\n]+(.*)/.exec(markdown)?.[1] ?? '').trim();
}

function markdownBlocks(text: string): string[] {
  const blocks: string[] = [];
  let block: string[] = [];
  let inFence = false;
  const close = () => {
    const joined = block.join('\n').trim();
    if (joined) blocks.push(joined);
    block = [];
  };
  for (const line of text.trim().split(/\r?\n/)) {
    if (line.trimStart().startsWith('```')) inFence = !inFence;
    const isBlank = line.trim() === '';
    const isLateHeading = /^#{1,6}\s/.test(line) && block.length > 0;
    if (!inFence && (isBlank || isLateHeading)) close();
    if (inFence || !isBlank) block.push(line);
    if (!inFence && isLateHeading) close();
  }
  close();
  return blocks;
}

function packBlocks(blocks: string[]): string[] {
  const slides: string[] = [];
  let slide = '';
  for (const block of blocks) {
    if (slide && slide.length + block.length > MARKDOWN_SLIDE_MAX_CHARS) {
      slides.push(slide);
      slide = '';
    }
    slide = slide ? `${slide}\n\n${block}` : block;
  }
  if (slide) slides.push(slide);
  return slides;
}
