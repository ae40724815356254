/**
 * Turns a model's answer to an editor task into the result that goes onto the map: every deck screened and in its stored
 * form. An answer that would bring nothing, or take something away, fails the task instead.
 */
import { type Slide, serializeDeck } from '../shared/deck.ts';
import { isRecord, trimmedText } from '../shared/looseValues.ts';
import type { EditorTaskType } from '../shared/records/task.ts';
import { guardDeckMermaid, type MermaidGuardOptions } from './deckMermaidGuard.ts';
import { readModelSlides } from './modelSlides.ts';
import { withUnquotedParts } from './unquotedParts.ts';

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
  const slides = readModelSlides(result.slides);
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
  const slides = readModelSlides(node.slides);
  if (slides) return guardedDeckText(slides, options);
  return trimmedText(node.description) || trimmedText(node.content);
}

async function guardedDeckText(slides: readonly Slide[], options: MermaidGuardOptions): Promise<string> {
  return serializeDeck(await guardDeckMermaid(slides, options));
}

function isProse(reply: string): boolean {
  const text = reply.replace(/^```[^\n]*\n\s*/, '');
  return text !== '' && !/^(?:[{[]|<response_schema>)/.test(text);
}
