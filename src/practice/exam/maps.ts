import { readNodeCards, STRONG_RETRIEVABILITY } from '../../cards/mastery.ts';
import { listMindmaps } from '../../db/maps/mindmaps.ts';
import { lastExamTimesByNode, lastExamTotal } from '../../db/practice/exams.ts';
import type { ExamMap } from '../../shared/records/exam.ts';
import { strongNodes } from './examNodes.ts';

/** How far each map is ready for an exam. */
export function listMaps(): ExamMap[] {
  const maps = listMindmaps().filter(({ archived }) => archived !== 1);
  return maps.flatMap(({ id, title }) => {
    const nodes = readNodeCards(id);
    if (nodes.length === 0) return [];
    const strong = strongNodes(id, nodes);
    const examined = lastExamTimesByNode(id);
    return {
      mindmap_id: id,
      title,
      strong_nodes: strong.length,
      untested_nodes: strong.filter(({ node_id }) => !examined.has(node_id)).length,
      carded_nodes: nodes.length,
      threshold: STRONG_RETRIEVABILITY,
      last_total: lastExamTotal(id),
    };
  });
}
