import type { CoverageRecord, Flashcard, MapFillStatus } from '../records/flashcard.ts';

export interface CoverageChannels {
  /** The stored judgements; nodes without one are missing. */
  'coverage:get': (nodeIds: number[]) => CoverageRecord[];
  'coverage:evaluate': (nodeId: number) => CoverageRecord;
  /** Makes cards for exam points that have none, and collects them on demand; `gaps` tells how many points were tried. */
  'coverage:fillGaps': (nodeId: number, collectsCards?: boolean) => { cards: Flashcard[]; gaps: number };
  /** The same for every node without cards. Answers at once; `coverage:fillStatus` tells how far it is. */
  'coverage:fillMindmap': (
    mindmapId: number,
    collectsCards?: boolean,
  ) => { mindmap_id: number; started: true };
  'coverage:fillStatus': (mindmapId: number) => MapFillStatus;
  /** The node being worked on is finished first; false when nothing runs. */
  'coverage:abortFill': (mindmapId: number) => boolean;
}
