import type { InsightSummary, MapInsight } from '../records/insight.ts';

export interface InsightChannels {
  'insight:list': (mindmapId: number) => MapInsight;
  /** Of every map, archived ones too, the newest first. */
  'insight:summaries': () => InsightSummary[];
  /** Marks a knowledge point as needing no cards, or takes the mark back. */
  'insight:setNoCards': (nodeId: number, noCards: boolean) => { updated: boolean };
}
