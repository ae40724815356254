/** What a learner is to recall of a node: the sentences of its summary, and what hangs below it. */
import { listChildSummaries } from '../../db/maps/mindmaps.ts';
import { coveredTitle, recallUnitTexts } from '../../shared/recallUnits.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import type { RecallKnowledge, RecallPoint } from '../../shared/records/recall.ts';

const MOST_SENTENCES = 14;

type Summary = Pick<MindmapNode, 'id' | 'title' | 'content'>;

export function buildRecallPoints({ id, content }: Summary): RecallPoint[] {
  const sentences = recallUnitTexts(content).slice(0, MOST_SENTENCES);
  return [
    ...sentences.map((text, index): RecallPoint => ({ id: `s${index}`, kind: 'sentence', text })),
    ...listChildSummaries(id).map(
      (child): RecallPoint => ({
        id: `c${child.id}`,
        kind: 'child',
        text: child.title,
        hint: nodeRecallHint(child),
      }),
    ),
  ];
}

/** What a node says. One without a summary says what its children say, else what they are called. */
export function nodeRecallHint({ id, content }: Summary, above: ReadonlySet<number> = new Set()): string {
  // Two devices can hang nodes below each other.
  if (content.trim() || above.has(id)) return content.trim();
  const children = listChildSummaries(id);
  const hints = children.map((child) => nodeRecallHint(child, new Set(above).add(id))).filter(Boolean);
  return hints.length > 0 ? hints.join('\n') : children.map(({ title }) => title).join('、');
}

export function buildRecallKnowledge(
  { id, title }: Pick<MindmapNode, 'id' | 'title'>,
  points: readonly RecallPoint[],
): RecallKnowledge[] {
  const sentences = points.filter(({ kind }) => kind === 'sentence');
  const children = points.filter(({ kind }) => kind === 'child');
  const scope: RecallKnowledge = {
    id: `n${id}`,
    node_id: id,
    kind: 'scope',
    title,
    parts: sentences.map((point) => point.id),
  };
  return [
    ...(sentences.length > 0 ? [scope] : []),
    ...children.map((point): RecallKnowledge => {
      const node_id = Number(point.id.slice(1));
      return { id: `n${node_id}`, node_id, kind: 'child', title: point.text, parts: [point.id] };
    }),
  ];
}

export function openingRecallQuestion(whole: string, knowledge: readonly RecallKnowledge[]): string {
  const title = coveredTitle(whole);
  const children = knowledge.filter(({ kind }) => kind === 'child').length;
  const count = `这次你需要回想 ${knowledge.length} 个知识点，`;
  if (children === knowledge.length) {
    return `${count}都是「${title}」下面挂着的子节点。先挑一条说说你记得的。`;
  }
  if (children === 0) return `${count}就是「${title}」的内容本身。先尝试说说它讲了什么。`;
  return `${count}包括「${title}」的内容本身，以及它下面的 ${children} 个子节点。先尝试说说「${title}」讲了什么。`;
}
