import { forecastReviews } from '../../cards/due.ts';
import { listRecallAttempts } from '../../db/practice/recallAttempts.ts';
import { listDueRecalls, listRecallStatus, recallTimes } from '../../db/practice/recallSchedules.ts';
import {
  abandonRecall,
  answerRecall,
  finishRecall,
  openRecall,
  readRecall,
} from '../../practice/recall/coach.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { asText } from '../../shared/looseValues.ts';
import { requireMindmapId, requireNodeId, requireSessionId } from './arguments.ts';

export const recallHandlers: ChannelGroup<'recall'> = {
  'recall:coach:open': (nodeId, agentId) =>
    openRecall(requireNodeId(nodeId), Number.isInteger(agentId) ? agentId! : null),
  'recall:coach:read': (sessionId) => readRecall(requireSessionId(sessionId)),
  'recall:coach:turn': (sessionId, answer) => answerRecall(requireSessionId(sessionId), asText(answer)),
  'recall:coach:finish': (sessionId) => finishRecall(requireSessionId(sessionId)),
  'recall:coach:restart': (sessionId) => {
    abandonRecall(requireSessionId(sessionId));
    return true;
  },
  'recall:status': (mindmapId) => listRecallStatus(requireMindmapId(mindmapId)),
  'recall:history': (nodeId, limit) => listRecallAttempts(requireNodeId(nodeId), limitOf(limit, 20, 100)),
  'recall:listDue': (filter) => listDueRecalls(limitOf(filter?.limit, 200, 500), filter?.node_id),
  'recall:stats': () => forecastReviews(recallTimes(), new Date()),
};

function limitOf(value: unknown, usual: number, most: number): number {
  const limit = Number(value);
  return Number.isInteger(limit) && limit > 0 ? Math.min(limit, most) : usual;
}
