/**
 * Turns a model's answer to an editor task into the result that pages apply: every deck screened and in its stored
 * form. An answer that would bring nothing, or take something away, fails the task instead.
 */
import { normalizeSlides, parseDeck, type Slide, type SlideStep, serializeDeck } from '../shared/deck.ts';
import type { EditorTaskType } from '../shared/records/task.ts';
import { guardDeckMermaid, type MermaidGuardOptions } from './deckMermaidGuard.ts';

type Answer = Record<string, unknown>;

/** `storedDeck` is the description that the task's node has now. */
export async function finishEditorAnswer(
  taskType: EditorTaskType,
  answer: unknown,
  storedDeck: string,
  options: MermaidGuardOptions,
): Promise<Answer> {
  if (taskType !== 'enrich' && taskType !== 'correct') {
    // An empty list of nodes is an answer, a missing one is none.
    const nodes = isRecord(answer) && answer.nodes;
    if (!Array.isArray(nodes)) throw new Error('这次没有拿到可用的节点，请重试一次');
    return { ...(answer as Answer), nodes: await guardNodeList(nodes, options) };
  }
  const complete = taskType === 'correct' ? withStoredSimulations(answer, storedDeck) : answer;
  const result = await guardDeckResult(complete, options);
  if (result.slides.length > 0) return result;
  // A node without any lecture takes prose; one that has a lecture must not lose it to a refusal or a cut-off reply.
  const mayBeProse = taskType === 'enrich' && storedDeck.trim() === '';
  if (mayBeProse && isProse(result.description)) return result;
  throw new Error('这次没有拿到可用的分页内容，请重试一次');
}

/** Without usable slides the description is the plain text of the answer. */
async function guardDeckResult(
  result: unknown,
  options: MermaidGuardOptions,
): Promise<{ slides: unknown[]; description: string }> {
  const answer = isRecord(result) ? result : { reply: result };
  const slides = normalizeSlides(answer.slides);
  if (!slides) return { slides: [], description: trimmed(answer.reply) };
  return {
    ...answer,
    slides: answer.slides as unknown[],
    description: await guardedDeckText(slides, options),
  };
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

async function nodeDescription(node: Answer, options: MermaidGuardOptions): Promise<string> {
  const slides = normalizeSlides(node.slides);
  if (slides) return guardedDeckText(slides, options);
  return trimmed(node.description) || trimmed(node.content);
}

async function guardedDeckText(slides: readonly Slide[], options: MermaidGuardOptions): Promise<string> {
  return serializeDeck(await guardDeckMermaid(slides, options));
}

/**
 * The model never sees the HTML of a simulation, so its corrected steps come without. A step that is still spoken in
 * the same words takes over the stored one: that of the same slide first, then any that is left.
 */
function withStoredSimulations(answer: unknown, storedDeck: string): unknown {
  const slides = isRecord(answer) && normalizeSlides(answer.slides);
  if (!slides) return answer;
  const left = parseDeck(storedDeck).map((slide) => slide.steps.filter((step) => step.simulation));
  const kept = new Map<SlideStep, SlideStep>();
  const take = (step: SlideStep, from: SlideStep[] = []) => {
    const index = kept.has(step) ? -1 : from.findIndex((candidate) => candidate.say === step.say);
    if (index >= 0) kept.set(step, from.splice(index, 1)[0]!);
  };
  slides.forEach((slide, index) => {
    for (const step of slide.steps) take(step, left[index]);
  });
  for (const step of slides.flatMap((slide) => slide.steps)) {
    for (const steps of left) take(step, steps);
  }
  const complete = (step: SlideStep) => ({
    ...step,
    simulation: step.simulation ?? kept.get(step)?.simulation,
  });
  return { ...answer, slides: slides.map((slide) => ({ ...slide, steps: slide.steps.map(complete) })) };
}

function isProse(reply: unknown): reply is string {
  const text = trimmed(reply).replace(/^`{3,}[^\n]*\n\s*/, '');
  return text !== '' && !/^(?:[{[]|<response_schema>)/.test(text);
}

function isRecord(value: unknown): value is Answer {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
