/** Makes cards for all nodes of a map that have none, in the background and one map at a time. */
import { getDefaultProvider } from '../ai/providers.ts';
import { reportProgress, runTracked } from '../ai/tasks.ts';
import { broadcast } from '../base/events.ts';
import { listNodesWithoutCards, type NodeSummary } from '../db/cards/coverage.ts';
import { getNode } from '../db/maps/mindmaps.ts';
import { failureMessage } from '../db/storageFailure.ts';
import { deckToPlainText } from '../shared/deckText.ts';
import { log } from '../shared/log.ts';
import type { MapFillStatus } from '../shared/records/flashcard.ts';
import { addGapCards } from './coverage.ts';

interface MapRun {
  mindmapId: number;
  collectsCards: boolean;
  done: number;
  total: number;
  cards: number;
  aborted: boolean;
}

const mapRuns = new Map<number, MapRun>();
/** By map, what its last run could not do. */
const problems = new Map<number, string>();

/** Answers once it is clear that there is something to do; `review:changed` tells the end. */
export function startMapFill(mindmapId: number, collectsCards = false): void {
  if (mapRuns.has(mindmapId)) throw new Error('这张导图正在生成闪卡，请等它结束或先中止');
  const nodes = nodesToAsk(mindmapId);
  if (nodes.length === 0) {
    throw new Error('这张图上的知识点都已经出过卡，或者标了「无需卡片」，没有要补的了');
  }
  // Without a model there is no use in starting.
  getDefaultProvider();
  const run = { mindmapId, collectsCards, done: 0, total: nodes.length, cards: 0, aborted: false };
  mapRuns.set(mindmapId, run);
  problems.delete(mindmapId);
  runTracked('learning', '闪卡 · 整图生成', (taskId) => fillMindmap(run, nodes, taskId))
    .catch((error) => {
      log.error('[IPC] coverage:fillMindmap background execution failed:', error);
      problems.set(mindmapId, failureMessage(error));
    })
    .finally(() => {
      mapRuns.delete(mindmapId);
      if (run.cards > 0) broadcast('review:changed', { card_id: 0, rating: 0 });
    });
}

async function fillMindmap(run: MapRun, nodes: readonly NodeSummary[], taskId: number) {
  const failures: unknown[] = [];
  for (const { id, title } of nodes) {
    if (run.aborted) break;
    try {
      const { cards, gaps } = await addGapCards(id, run.collectsCards);
      if (gaps > 0 && cards.length === 0) throw new Error('这次没出成能用的卡');
      run.cards += cards.length;
    } catch (error) {
      failures.push(error);
      log.warn(`[CoverageService] 节点 ${id}「${title}」补卡失败，跳过它继续：${failureMessage(error)}`);
    }
    run.done++;
    reportProgress(taskId, Math.round((run.done / run.total) * 100));
  }
  // As with a wrong key: a map without new cards is something else.
  if (run.done > 0 && failures.length === run.done) throw failures.at(-1);
  if (failures.length > 0) {
    const problem = `有 ${failures.length} 个节点没出成闪卡：${failureMessage(failures.at(-1))}`;
    problems.set(run.mindmapId, problem);
  }
  return { nodes: run.done, cards: run.cards, aborted: run.aborted };
}

export function fillStatus(mindmapId: number): MapFillStatus {
  const run = mapRuns.get(mindmapId);
  const { done, total, cards } = run ?? { done: 0, total: 0, cards: 0 };
  return {
    mindmap_id: mindmapId,
    running: run !== undefined,
    done,
    total,
    cards,
    error: problems.get(mindmapId) ?? '',
  };
}

/** The node being worked on is finished first. */
export function abortFill(mindmapId: number): boolean {
  const run = mapRuns.get(mindmapId);
  if (run) run.aborted = true;
  return run !== undefined;
}

/** A node without a word gives nothing to ask. Its deck is read only when it has no summary. */
function nodesToAsk(mindmapId: number): NodeSummary[] {
  return listNodesWithoutCards(mindmapId).filter(
    ({ id, content }) => content.trim() || deckToPlainText(getNode(id)!.description).trim(),
  );
}
