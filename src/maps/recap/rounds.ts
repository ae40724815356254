/** Asks a model to put a tree in order, round after round, until it has little left to change. */
import { askModel } from '../../ai/askModel.ts';
import { recapRound } from '../../ai/prompts/learning/recapRound.ts';
import { limits } from '../../ai/prompts/limits.ts';
import { reportProgress } from '../../ai/tasks.ts';
import { failureMessage } from '../../db/storageFailure.ts';
import { log } from '../../shared/log.ts';
import type { RecapPlan, RecapReport } from '../../shared/records/recap.ts';
import { renderRecapGroupList, renderRecapOverview } from './outline.ts';
import { applyRecapPlan, countChanges, parseRecapPlan } from './plan.ts';
import type { RecapTree } from './tree.ts';

type Rounds = Pick<RecapReport, 'calls' | 'rounds' | 'failed_rounds' | 'stopped_by'> & {
  movesApplied: number;
};

/** A round that fails ends them; what the earlier ones have changed stays. */
export async function runRounds(tree: RecapTree, taskId: number, signal: AbortSignal): Promise<Rounds> {
  const rounds: RecapPlan[] = [];
  let movesApplied = 0;
  const ended = (stopped_by: Rounds['stopped_by'], failed_rounds: Rounds['failed_rounds'] = []): Rounds => ({
    calls: rounds.length + failed_rounds.length,
    rounds,
    failed_rounds,
    stopped_by,
    movesApplied,
  });
  for (let round = 0; round < limits.RECAP_MAX_ROUNDS; round++) {
    let plan: RecapPlan;
    try {
      plan = await askForPlan(tree, round, taskId);
    } catch (error) {
      log.warn(`[Recap] 第 ${round + 1} 轮复盘失败，已排到这里的改动照常落地：`, error);
      return ended('failed', [{ round, error: failureMessage(error) }]);
    }
    failIfAborted(signal);
    rounds.push(plan);
    movesApplied += applyRecapPlan(tree, plan);
    reportProgress(taskId, 1 + Math.floor(((round + 1) / limits.RECAP_MAX_ROUNDS) * 90));
    log.info(`[Recap] 第 ${round + 1} 轮交出 ${countChanges(plan)} 处改动`);
    if (countChanges(plan) < limits.RECAP_MAX_CHANGES_PER_ROUND) return ended('fewer_than_cap');
  }
  return ended('max_rounds');
}

async function askForPlan(tree: RecapTree, round: number, taskId: number): Promise<RecapPlan> {
  const { reply } = await askModel({
    title: '思维导图复盘',
    spec: recapRound,
    payload: {
      mindmap_tree: renderRecapOverview(tree),
      created_groups: renderRecapGroupList(tree) || undefined,
    },
    taskId,
    route: 'recap',
    emptyMessage: '模型未返回可用的改动计划（结构化输出未过校验）',
  });
  return parseRecapPlan(reply, round, tree);
}

/** What the rounds have brought so far comes to nothing. */
export function failIfAborted(signal: AbortSignal): void {
  if (signal.aborted) throw new Error('复盘已中止');
}
