/** Blacks out a card's text during a recall, except for the parts that the learner has recalled already. */
import { coveredTitle, type RecallUnit, splitRecallUnits } from '../../shared/recallUnits.ts';
import type { LightNode } from '../../shared/records/mindmap.ts';
import type { CanvasState } from './stores.ts';

const MASK = '▮';
/** White space and the marks of tables and code keep the text's shape. */
const KEPT_CHARACTER = /[\s|`]/;

/** The node with the texts that may be seen now: its title tells its conclusion once nothing of its text is masked. */
export function shownInRecall(
  node: LightNode,
  { recallHidden, recallNodeId, recallLit }: CanvasState,
): LightNode {
  if (recallHidden === null || String(node.id) !== recallNodeId) return node;
  const content = maskRecallContent(node.content, recallLit);
  const isRecalled = node.content.trim() !== '' && content === node.content;
  return { ...node, content, title: isRecalled ? node.title : coveredTitle(node.title) };
}

/** The text that the card shows while `lit` has been recalled. */
export function maskRecallContent(content: string, lit: readonly string[]): string {
  const units = splitRecallUnits(content);
  const recalled = new Set(lit.map((text) => matchRecallUnit(text, units)));
  return maskRecallUnits(content, units, recalled);
}

/** The index of the longest unit that holds the text or is held by it, −1 for none. */
function matchRecallUnit(lit: string, units: readonly RecallUnit[]): number {
  const wanted = normalizeRecallText(lit);
  let best = -1;
  let bestLength = 0;
  for (const [index, unit] of units.entries()) {
    const text = normalizeRecallText(unit.text);
    const matches = wanted !== '' && text !== '' && (text.includes(wanted) || wanted.includes(text));
    if (matches && text.length > bestLength) {
      best = index;
      bestLength = text.length;
    }
  }
  return best;
}

/** The same text however it is marked up and spaced. */
function normalizeRecallText(text: string): string {
  return text
    .replace(/\*\*|__|~~|`/g, '')
    .replace(/\\([\\`*_{}[\]()#+\-.!])/g, '$1')
    .replace(/\s+/g, ' ')
    .replace(
      /(?<=[\u4e00-\u9fff\u3000-\u303f\uff00-\uffef])\s|\s(?=[\u4e00-\u9fff\u3000-\u303f\uff00-\uffef])/g,
      '',
    )
    .trim();
}

function maskRecallUnits(text: string, units: readonly RecallUnit[], skipped: ReadonlySet<number>): string {
  let masked = '';
  let position = 0;
  for (const [index, { start, end }] of units.entries()) {
    if (skipped.has(index) || start < position) continue;
    const hidden = Array.from(text.slice(start, end), (char) => (KEPT_CHARACTER.test(char) ? char : MASK));
    masked += text.slice(position, start) + hidden.join('');
    position = end;
  }
  return masked + text.slice(position);
}
