import { exempt, list, summaries } from '../../practice/insight/insight.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { requireMindmapId, requireNodeId } from './arguments.ts';

export const insightHandlers: ChannelGroup<'insight'> = {
  'insight:list': (mindmapId) => list(requireMindmapId(mindmapId)),
  'insight:summaries': summaries,
  'insight:setNoCards': (nodeId, noCards) => ({
    updated: exempt(requireNodeId(nodeId), noCards === true),
  }),
};
