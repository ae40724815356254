import type { MasteryState } from './flashcard.ts';

/** Whether a node's cards ask all that matters about it. */
export type CardLevel = 'exempt' | 'none' | 'unchecked' | 'stale' | 'gaps' | 'enough';
export type ExamLevel = 'sitting_low' | 'passed' | 'to_sit' | 'not_ready';
/** What helps the learner most with a node. */
export type NextAction = 'add_cards' | 'review' | 'check_gaps' | 'exam' | 'nothing';

export interface InsightReadings {
  /** All cards, also those out of review. */
  cards: number;
  live_cards: number;
  due: number;
  /** Live cards that were never reviewed. */
  fresh: number;
  /** The lowest probability of recall among the live cards that were ever reviewed; null without any. */
  weakest: number | null;
  /** The learner wants no cards for it. */
  no_cards: boolean;
  /** Null while nobody has judged which exam points the cards ask. */
  coverage: { missing: number; stale: boolean } | null;
  /** Graded exams that asked about it, and the mean score there, from 0 to 10. */
  exam: { sittings: number; mean: number | null };
}

export interface InsightLevels {
  mastery: MasteryState;
  card_level: CardLevel;
  exam_level: ExamLevel;
  next: NextAction;
}

/** How well the learner holds one knowledge point of a map. */
export interface NodeInsight extends InsightReadings, InsightLevels {
  node_id: number;
  title: string;
}

/** Counts of knowledge points. Exempt ones count in `nodes` and `exempt` alone. */
export interface InsightSummary {
  mindmap_id: number;
  nodes: number;
  strong: number;
  weak: number;
  unpracticed: number;
  uncarded: number;
  /** Without cards, or with exam points that no card asks. */
  card_gaps: number;
  to_sit: number;
  exam_low: number;
  exempt: number;
}

export interface MapInsight {
  mindmap_id: number;
  title: string;
  summary: InsightSummary;
  /** What needs the learner first comes first. */
  nodes: NodeInsight[];
}
