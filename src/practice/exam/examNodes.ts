/** Which nodes of a map are ready for an exam, and which of them come next. */
import { masteryLevel, type NodeCards } from '../../cards/mastery.ts';
import { listKnowledgePoints } from '../../db/practice/knowledgePoints.ts';

const MAX_EXAM_NODES = 8;

/** Knowledge points whose cards are all remembered, the best remembered first. */
export function strongNodes(mindmapId: number, nodes: readonly NodeCards[]): NodeCards[] {
  const points = new Set(listKnowledgePoints(mindmapId).map(({ id }) => id));
  return nodes
    .filter((node) => points.has(node.node_id) && masteryLevel(node) === 'strong')
    .sort((a, b) => b.weakest! - a.weakest! || a.node_id - b.node_id);
}

/** Those that no exam has asked about; only when there are none left, those whose last exam is longest ago. */
export function pickExamNodes(
  strong: readonly NodeCards[],
  lastExamTimes: ReadonlyMap<number, number>,
): NodeCards[] {
  const untested = strong.filter(({ node_id }) => !lastExamTimes.has(node_id));
  const lastExam = ({ node_id }: NodeCards) => lastExamTimes.get(node_id)!;
  const oldestFirst = (a: NodeCards, b: NodeCards) => lastExam(a) - lastExam(b) || a.node_id - b.node_id;
  return (untested.length > 0 ? untested : strong.toSorted(oldestFirst)).slice(0, MAX_EXAM_NODES);
}
