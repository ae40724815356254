import type { Grade, NodeCardStats, ReviewCard, ReviewStats } from '../records/flashcard.ts';
import type { ReviewMaterial, ReviewMessage, ReviewSync, StoredMaterial } from '../records/reviewQuestion.ts';
import type { FilePath } from '../records/system.ts';

/** A card or a node. */
interface ReviewSubject {
  card_id?: number | null;
  node_id?: number | null;
}

/** `round_id` is the beginning of the day, in milliseconds. What earlier rounds have left unfiled counts as well. */
interface ReviewRound {
  round_id: number;
}

export interface ReviewQuestion extends ReviewSubject, ReviewRound {
  question: string;
  /** What the learner has answered to the card, if he has. */
  chosen?: string;
  /** Handed in with this question. */
  materials?: ReviewMaterial[];
  /** What was said before, for a subject of which nothing is stored. */
  history?: Pick<ReviewMessage, 'role' | 'content'>[];
  /** Who answers, when this question is the first of its talk. */
  agent_id?: number | null;
}

export interface ReviewChannels {
  /** At most 200 cards, those never reviewed first, then the longest overdue. */
  'review:listDue': (
    courseId?: number | null,
    options?: { node_id?: number | null; include_not_due?: boolean } | null,
  ) => ReviewCard[];
  /** The nodes of a map that have cards. */
  'review:nodeStats': (mindmapId: number) => NodeCardStats[];
  /** Every card, also those out of review: the newest 2000. */
  'review:listAll': (filter?: {
    course_id?: number | null;
    node_id?: number | null;
    keyword?: string | null;
    collected?: boolean | null;
  }) => ReviewCard[];
  /** With all that was asked about the cards. */
  'review:delete': (cardIds: number[]) => { deleted: number };
  'review:setImportance': (cardIds: number[], importance: number) => { changed: number };
  /** Only collected cards are reviewed. */
  'review:setCollected': (cardIds: number[], collected: boolean) => { changed: number };
  /** By card id; cards that are gone are missing. */
  'review:collectedFlags': (cardIds: number[]) => Record<string, boolean>;
  'review:stats': () => ReviewStats;
  'review:grade': (answer: { card_id: number; rating: Grade }) => ReviewCard;
  'review:ask': (question: ReviewQuestion) => { answer: string };
  /** The text of a document, as far as a question can carry it. */
  'review:readMaterial': (file: {
    filepath: FilePath;
    file_type: string;
  }) => ReviewMaterial & { chars: number };
  'review:listMaterials': (of: ReviewSubject & ReviewRound) => StoredMaterial[];
  'review:removeMaterial': (materialId: number) => { ok: true };
  /** Subject by subject, each in the order of time. Without a filter, all that was ever asked. */
  'review:messages': (filter?: ReviewSubject & Partial<ReviewRound>) => ReviewMessage[];
  /** Files the answers of a round into the maps. */
  'review:sync': (round: ReviewRound) => ReviewSync;
}
