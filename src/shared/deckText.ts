/** What searches, prompts, speech and renderers read out of a deck. */
import { leadingHeading, parseDeck, readDeck, type Slide, type SlideSimulation } from './deck.ts';
import type { SlideChart } from './deckChart.ts';
import { markdownToSpeechText } from './speechText.ts';
import { rememberByText } from './textMemory.ts';

/** A map of two thousand long decks, all of which a search reads at each key press. */
const KEPT_TEXTS_CHARS = 40_000_000;

export const deckToPlainText = rememberByText(
  (description) => readDeck(description).map(slidePlainText).filter(Boolean).join('\n\n'),
  KEPT_TEXTS_CHARS,
);

function slidePlainText({ title, body }: Slide): string {
  const text = markdownToSpeechText(body);
  if (!title || text.startsWith(title)) return text;
  return text ? `${title}\n${text}` : title;
}

/** The whole deck for a model: bodies, what is said step by step, and what lights up meanwhile. */
export function deckForPrompt(description: string | null | undefined): string {
  return parseDeck(description ?? '')
    .map(slideForPrompt)
    .join('\n\n');
}

function slideForPrompt(slide: Slide, index: number): string {
  const lines = [`第 ${index + 1} 页${slide.title ? `：${slide.title}` : ''}`];
  if (slide.body.trim()) lines.push(slide.body.trim());
  if (slide.steps.length > 0) {
    lines.push(`这一页分 ${slide.steps.length} 步讲（花括号里是念这句时亮起来的那些正文词句）：`);
  }
  slide.steps.forEach((step, i) => {
    lines.push(`${i + 1}. ${step.say}${step.light.length > 0 ? ` {${step.light.join(', ')}}` : ''}`);
    if (step.chart) lines.push(chartForPrompt(step.chart));
    if (step.simulation) lines.push('这一步弹出交互模拟面板（自包含 HTML，此处不展开原文）');
  });
  return lines.join('\n');
}

function chartForPrompt({ type, title, labels, series }: SlideChart): string {
  const quoted = (name: string) => (name ? `「${name}」` : '');
  const rows = series.map((each) => `系列${quoted(each.name)} ${each.values.join('、')}`);
  return `这一步在图表区摆一张${type}图${quoted(title)}：类目 ${labels.join('、')}；${rows.join('；')}`;
}

/** What is said on a slide: its narration, else its title. */
export function slideSpeechText(slide: Slide): string {
  return (slide.narration || slide.title).replace(/\s+/g, ' ').trim();
}

/** The slide as one text for the eye, its title once. */
export function slideToMarkdown(slide: Slide): string {
  const body = slide.body.trim();
  if (!slide.title) return body;
  const repeatsTitle = leadingHeading(body) === slide.title;
  const rest = repeatsTitle ? body.replace(/^.*/, '').trim() : body;
  return rest ? `### ${slide.title}\n\n${rest}` : `### ${slide.title}`;
}

/** The deck as its learner knows it: what stands on each page, and what was said to it where that is more. */
export function deckToNotes(description: string): string {
  const squeezed = (text: string) => text.replace(/\s/g, '');
  return parseDeck(description)
    .map((slide) => {
      const page = slideToMarkdown(slide);
      const isAllSaid = squeezed(markdownToSpeechText(page)).includes(squeezed(slide.narration));
      return isAllSaid ? page : `${page}\n\n讲解：${slide.narration.trim()}`.trim();
    })
    .filter(Boolean)
    .join('\n\n');
}

export function stepLitTermLists(slide: Slide): (readonly string[])[] {
  return slide.steps.map((step) => step.light);
}

export function findFirstChart(slide: Slide): { chart: SlideChart; step: number } | null {
  const step = slide.steps.findIndex((each) => each.chart);
  return step < 0 ? null : { chart: slide.steps[step]!.chart!, step };
}

export function findFirstSimulation(slide: Slide): { sim: SlideSimulation; step: number } | null {
  const step = slide.steps.findIndex((each) => each.simulation);
  return step < 0 ? null : { sim: slide.steps[step]!.simulation!, step };
}
