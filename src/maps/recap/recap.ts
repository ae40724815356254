/**
 * Puts the whole tree of a map in order. The model changes a tree in memory; in the end all of it is written in one step,
 * or nothing. No card is deleted, and no text changes.
 */
import { limits } from '../../ai/prompts/limits.ts';
import { getDefaultProvider } from '../../ai/providers.ts';
import { runTracked } from '../../ai/tasks.ts';
import { broadcast } from '../../base/events.ts';
import { countMapFlashcards } from '../../db/cards/flashcards.ts';
import { getMindmap, listOutline, listSummaries } from '../../db/maps/mindmaps.ts';
import { keepModelStep } from '../../db/maps/modelSteps.ts';
import { rearrange } from '../../db/maps/rearrange.ts';
import { failureMessage } from '../../db/storageFailure.ts';
import { storeTogether } from '../../db/storeTogether.ts';
import { nowUnixSeconds } from '../../db/time.ts';
import { deckToPlainText } from '../../shared/deckText.ts';
import { log } from '../../shared/log.ts';
import type { RecapEstimate, RecapGap, RecapReport } from '../../shared/records/recap.ts';
import { titleKey } from '../../shared/titleKey.ts';
import { findRecapEntry } from './plan.ts';
import { failIfAborted, runRounds } from './rounds.ts';
import {
  buildRecapTree,
  countReordered,
  followEdits,
  type RecapNode,
  type RecapPlace,
  type RecapTree,
  recapPlaces,
  recapShape,
} from './tree.ts';

const running = new Map<number, AbortController>();

export function estimateRecap(mindmapId: number): RecapEstimate {
  return estimate(listOutline(mindmapId));
}

function estimate(nodes: readonly RecapNode[]): RecapEstimate {
  const { roots, max_level, deep_nodes } = recapShape(recapPlaces(buildRecapTree(nodes)));
  return {
    nodeCount: nodes.length,
    rootCount: roots,
    maxLevel: max_level,
    deepNodes: deep_nodes,
    changesPerRound: limits.RECAP_MAX_CHANGES_PER_ROUND,
    maxRounds: limits.RECAP_MAX_ROUNDS,
  };
}

/** Answers once it is clear that the recap can run. */
export function startRecap(mindmapId: number): void {
  if (running.has(mindmapId)) throw new Error('这张思维导图的复盘正在运行中，请等它结束或先中止');
  const nodes = readNodes(mindmapId);
  if (nodes.length === 0) throw new Error('这张思维导图还没有节点，无需复盘');
  // Without a model there is no use in starting.
  getDefaultProvider();
  const controller = new AbortController();
  running.set(mindmapId, controller);
  runRecap(mindmapId, nodes, controller.signal)
    .then(({ apply }) => {
      if (apply) broadcast('mindmap:nodes-changed', { mindmap_id: mindmapId, restructured: true });
    })
    .catch((error) => log.error('[IPC] recap:run background execution failed:', error))
    .finally(() => running.delete(mindmapId));
}

/** False when none runs. */
export function abortRecap(mindmapId: number): boolean {
  running.get(mindmapId)?.abort();
  return running.has(mindmapId);
}

function readNodes(mindmapId: number): RecapNode[] {
  return listSummaries(mindmapId).map(({ content, description, ...node }) => ({
    ...node,
    text: content.trim() || deckToPlainText(description),
  }));
}

function runRecap(mindmapId: number, nodes: readonly RecapNode[], signal: AbortSignal): Promise<RecapReport> {
  const mindmap_title = getMindmap(mindmapId)?.title ?? '';
  const { RECAP_MAX_CHANGES_PER_ROUND: changes, RECAP_MAX_ROUNDS: most } = limits;
  const name = `思维导图复盘 · ${mindmap_title || mindmapId}（${nodes.length} 个节点，一轮最多改 ${changes} 处，最多 ${most} 轮）`;
  const work = async (taskId: number): Promise<RecapReport> => {
    const tree = buildRecapTree(nodes);
    const { movesApplied, ...rounds } = await runRounds(tree, taskId, signal);
    failIfAborted(signal);
    const report = {
      mindmap_id: mindmapId,
      mindmap_title,
      generated_at: nowUnixSeconds(),
      estimate: estimate(nodes),
      ...rounds,
    };
    const [failed] = rounds.failed_rounds;
    if (!isChanged(tree, movesApplied)) {
      return { ...report, apply: null, apply_error: failed ? `整理没能问出结果：${failed.error}` : '' };
    }
    try {
      return { ...report, apply: land(report, nodes, tree, movesApplied), apply_error: '' };
    } catch (error) {
      log.error('[Recap] 原地重排写入失败，报告照常给出：', error);
      return { ...report, apply: null, apply_error: `重排没能写入这张图：${failureMessage(error)}` };
    }
  };
  return runTracked('recap', name, work, { mindmapId, signal });
}

const groupsOf = ({ entries }: RecapTree) => [...entries.keys()].filter((id) => id < 0);

const isChanged = (tree: RecapTree, movesApplied: number) =>
  movesApplied + groupsOf(tree).length + countReordered(tree) > 0;

function land(
  { mindmap_id, mindmap_title, rounds }: Pick<RecapReport, 'mindmap_id' | 'mindmap_title' | 'rounds'>,
  nodes: readonly RecapNode[],
  tree: RecapTree,
  moves_applied: number,
): RecapReport['apply'] {
  const now = readNodes(mindmap_id);
  followEdits(tree, nodes, now);
  const places = recapPlaces(tree);
  const { change, ids } = storeTogether(() => {
    const step = rearrange(mindmap_id, places.map(placement));
    keepModelStep(step.change);
    return step;
  });
  return {
    mindmap_id,
    version: change.version,
    mindmap_title,
    before: recapShape(recapPlaces(buildRecapTree(now))),
    after: {
      ...recapShape(places),
      source_nodes: now.length,
      new_groups: groupsOf(tree).length,
      total_nodes: places.length,
      moves_applied,
      orders_applied: countReordered(tree),
      dropped: tree.warnings.length,
    },
    warnings: tree.warnings,
    gaps: findGaps(tree, rounds).map(({ under, ...gap }) => ({ ...gap, parent_id: ids.get(under) ?? null })),
    flashcards: countMapFlashcards(mindmap_id),
  };
}

function placement({ entry: { id, parent_id, title }, level, order, children }: RecapPlace) {
  const node_type = level === 0 ? 'root' : children === 0 ? 'leaf' : 'branch';
  return { id, parent_id, title, node_type, level, sort_order: order } as const;
}

/** Each round reports them anew. */
function findGaps(tree: RecapTree, rounds: RecapReport['rounds']) {
  const found = new Map<string, Omit<RecapGap, 'parent_id'> & { under: number }>();
  for (const { round, gaps } of rounds) {
    for (const { title, why, under } of gaps) {
      const parent = findRecapEntry(tree, under, round);
      found.set(titleKey(title), { title, why, round, under: parent?.id ?? 0 });
    }
  }
  return [...found.values()];
}
