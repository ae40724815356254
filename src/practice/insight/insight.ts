/** How well the learner holds the knowledge points of his maps, and what helps him next. */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { broadcast } from '../../base/events.ts';
import { readNodeCards } from '../../cards/mastery.ts';
import { countCoverageGaps } from '../../db/cards/coverage.ts';
import { setNodeNoCards } from '../../db/cards/flashcards.ts';
import { getMindmap, listMindmaps, listOutline } from '../../db/maps/mindmaps.ts';
import { examStatsByNode } from '../../db/practice/exams.ts';
import { listKnowledgePoints } from '../../db/practice/knowledgePoints.ts';
import type {
  InsightLevels,
  InsightReadings,
  InsightSummary,
  MapInsight,
  NextAction,
  NodeInsight,
} from '../../shared/records/insight.ts';
import { insightLevels } from './levels.ts';

const URGENCY: NextAction[] = ['add_cards', 'review', 'check_gaps', 'exam', 'nothing'];

export function list(mindmapId: number): MapInsight {
  const titles = new Map(listOutline(mindmapId).map(({ id, title }) => [id, title]));
  const nodes = Array.from(readPoints(mindmapId), ([node_id, readings]) => ({
    node_id,
    title: titles.get(node_id)!,
    ...readings,
    ...insightLevels(readings),
  }));
  return {
    mindmap_id: mindmapId,
    title: getMindmap(mindmapId)?.title ?? '',
    summary: summarizeInsights(mindmapId, nodes),
    nodes: nodes.sort(byUrgency),
  };
}

const byUrgency = (a: NodeInsight, b: NodeInsight) =>
  URGENCY.indexOf(a.next) - URGENCY.indexOf(b.next) || b.due - a.due || a.node_id - b.node_id;

/** Of all maps. Other questions are answered between two of them. */
export async function summaries(): Promise<InsightSummary[]> {
  const all: InsightSummary[] = [];
  for (const { id } of listMindmaps()) {
    all.push(summarizeInsights(id, Array.from(readPoints(id).values(), insightLevels)));
    await nextTurn();
  }
  return all;
}

/** Takes a knowledge point out of review and exams, or back in; false when it is gone. */
export function exempt(nodeId: number, noCards: boolean): boolean {
  const updated = setNodeNoCards(nodeId, noCards);
  if (updated) broadcast('review:changed', { card_id: 0, rating: 0 });
  return updated;
}

function readPoints(mindmapId: number): Map<number, InsightReadings> {
  const cards = new Map(readNodeCards(mindmapId).map((node) => [node.node_id, node]));
  const coverage = countCoverageGaps(mindmapId);
  const exams = examStatsByNode(mindmapId);
  return new Map(
    listKnowledgePoints(mindmapId).map(({ id, no_cards }) => {
      const node = cards.get(id);
      const readings = {
        cards: node?.cards ?? 0,
        live_cards: node?.live_cards ?? 0,
        due: node?.due ?? 0,
        fresh: node?.fresh ?? 0,
        weakest: node?.weakest ?? null,
        no_cards: no_cards === 1,
        coverage: coverage.get(id) ?? null,
        exam: exams.get(id) ?? { sittings: 0, mean: null },
      };
      return [id, readings];
    }),
  );
}

function summarizeInsights(mindmap_id: number, points: readonly InsightLevels[]): InsightSummary {
  const wanted = points.filter(({ card_level }) => card_level !== 'exempt');
  const count = (is: (point: InsightLevels) => boolean) => wanted.filter(is).length;
  return {
    mindmap_id,
    nodes: points.length,
    strong: count(({ mastery }) => mastery === 'strong'),
    weak: count(({ mastery }) => mastery === 'weak'),
    unpracticed: count(({ mastery }) => mastery === 'unpracticed'),
    uncarded: count(({ mastery }) => mastery === 'uncarded'),
    card_gaps: count(({ card_level }) => card_level === 'none' || card_level === 'gaps'),
    to_sit: count(({ exam_level }) => exam_level === 'to_sit'),
    exam_low: count(({ exam_level }) => exam_level === 'sitting_low'),
    exempt: points.length - wanted.length,
  };
}
