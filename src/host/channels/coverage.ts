import { evaluate, fillGaps } from '../../cards/coverage.ts';
import { abortFill, fillStatus, startMapFill } from '../../cards/mapFill.ts';
import { listCoverage } from '../../db/cards/coverage.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { requireMindmapId, requireNodeId } from './arguments.ts';

export const coverageHandlers: ChannelGroup<'coverage'> = {
  'coverage:get': listCoverage,
  'coverage:evaluate': (nodeId) => evaluate(requireNodeId(nodeId)),
  'coverage:fillGaps': (nodeId, collectsCards) => fillGaps(requireNodeId(nodeId), collectsCards === true),
  'coverage:fillMindmap': (mindmapId, collectsCards) => {
    startMapFill(requireMindmapId(mindmapId), collectsCards === true);
    return { mindmap_id: mindmapId, started: true };
  },
  'coverage:fillStatus': (mindmapId) => fillStatus(requireMindmapId(mindmapId)),
  'coverage:abortFill': (mindmapId) => abortFill(requireMindmapId(mindmapId)),
};
