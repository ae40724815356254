import type { RecapEstimate } from '../records/recap.ts';

export interface RecapChannels {
  'recap:estimate': (mindmapId: number) => RecapEstimate;
  /** Answers at once; the events of its task tell how it goes on, and its result is a `RecapReport`. */
  'recap:run': (mindmapId: number) => { mindmap_id: number; started: true };
  /** The round under way is waited for, then nothing is written. False when no recap runs. */
  'recap:abort': (mindmapId: number) => boolean;
}
