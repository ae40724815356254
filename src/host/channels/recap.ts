import { abortRecap, estimateRecap, startRecap } from '../../maps/recap/recap.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { requireMindmapId } from './arguments.ts';

export const recapHandlers: ChannelGroup<'recap'> = {
  'recap:estimate': (mindmapId) => estimateRecap(requireMindmapId(mindmapId)),
  'recap:run': (mindmapId) => {
    startRecap(requireMindmapId(mindmapId));
    return { mindmap_id: mindmapId, started: true };
  },
  'recap:abort': (mindmapId) => abortRecap(requireMindmapId(mindmapId)),
};
