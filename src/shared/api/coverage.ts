import type { CoverageRecord, Flashcard, MapFillStatus } from '../records/flashcard.ts';

export interface CoverageChannels {
  /** The stored judgements; nodes without one are missing. */
  'coverage:get': (nodeIds: number[]) => CoverageRecord[];
  'coverage:evaluate': (nodeId: number) => CoverageRecord;
  /** Makes cards for exam points that have none; `gaps` tells how many points were tried. */
  'coverage:fillGaps': (nodeId: number) => { cards: Flashcard[]; gaps: number };
  /** Answers at once; `coverage:fillStatus` tells how far it is. */
  'coverage:fillMindmap': (mindmapId: number) => { mindmap_id: number; started: true };
  'coverage:fillStatus': (mindmapId: number) => MapFillStatus;
  /** The node being worked on is finished first; false when nothing runs. */
  'coverage:abortFill': (mindmapId: number) => boolean;
}
