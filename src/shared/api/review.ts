import type { Grade, NodeCardStats, ReviewCard, ReviewStats } from '../records/flashcard.ts';

export interface ReviewChannels {
  /** At most 200 cards, those never reviewed first, then the longest overdue. */
  'review:listDue': (
    courseId?: number | null,
    options?: { node_id?: number | null; include_not_due?: boolean } | null,
  ) => ReviewCard[];
  /** The nodes of a map that have cards. */
  'review:nodeStats': (mindmapId: number) => NodeCardStats[];
  /** Every card, also those out of review: the newest 2000. */
  'review:listAll': (filter?: { course_id?: number | null; keyword?: string | null }) => ReviewCard[];
  /** With all that was asked about the cards. */
  'review:delete': (cardIds: number[]) => { deleted: number };
  'review:setImportance': (cardIds: number[], importance: number) => { changed: number };
  /** Only collected cards are reviewed. */
  'review:setCollected': (cardIds: number[], collected: boolean) => { changed: number };
  /** By card id; cards that are gone are missing. */
  'review:collectedFlags': (cardIds: number[]) => Record<string, boolean>;
  'review:stats': () => ReviewStats;
  'review:grade': (answer: { card_id: number; rating: Grade }) => ReviewCard;
}
