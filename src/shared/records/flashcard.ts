import type { QuestionType } from '../questionTypes.ts';

export interface Flashcard {
  id: number;
  course_id: number | null;
  lesson_id: number | null;
  node_id: number | null;
  segment_id: number | null;
  front: string;
  back: string;
  question_type: QuestionType;
  options: string[];
  correct_answer: string;
  created_at: string;
  /** 0 to 3; 0 takes the card out of review. */
  importance: number;
  /** 1 = taken into the learner's deck. */
  collected: number;
}

/** 1 forgotten, 2 hard, 3 good, 4 easy. */
export type Grade = 1 | 2 | 3 | 4;

/** Where spaced repetition has brought a card, or a node that is recalled as a whole. Times are Unix seconds. */
export interface Schedule {
  /** 0 new, 1 learning, 2 review, 3 relearning. */
  state: number;
  /** In days. */
  stability: number;
  difficulty: number;
  repetitions: number;
  lapses: number;
  scheduled_days: number;
  /** Null = due at once. */
  next_review: number | null;
  last_review: number | null;
}

/** A card with its schedule and the names of where it comes from. */
export interface ReviewCard extends Omit<Flashcard, 'created_at'>, Omit<Schedule, 'last_review'> {
  /** Names are empty when there is no such thing. */
  lesson_title: string;
  segment_title: string;
  course_name: string;
  session_id: number | null;
  /** 1 = the learner wants no cards for its node: it stays out of review. */
  no_cards: number;
  /** The map of the card's node, else that of the class in which it was made. */
  mindmap_id: number | null;
  /** Unix seconds. */
  created_at: number;
}

/** The newest ones: a list never holds more. */
export const MOST_LISTED_CARDS = 2000;

export interface DayCount {
  /** YYYY-MM-DD, local. */
  date: string;
  count: number;
}

export interface ReviewStats {
  /** Cards that take part in review. */
  total: number;
  due: number;
  /** Cards that would take part if they were collected. */
  uncollected: number;
  /** When the next card falls due that isn't yet, in Unix seconds; null for none. */
  next_due: number | null;
  /** Seven days from today on; what is overdue counts today. */
  forecast: DayCount[];
}

/** How well the learner remembers what a node's cards ask, by the weakest of them. */
export type MasteryState = 'strong' | 'growing' | 'weak' | 'unpracticed' | 'uncarded' | 'muted';

export interface NodeCardStats {
  node_id: number;
  /** All cards, also those out of review. */
  cards: number;
  due: number;
  mastery: MasteryState;
}

/** Exam points without a card that are named at once, and for which one filling makes cards. */
export const MOST_GAPS = 8;

/** Which exam points of a node its cards ask. */
export interface CoverageRecord {
  node_id: number;
  /** 0 to 100. */
  score: number;
  covered: string[];
  missing: string[];
  /** The number of cards that were judged. */
  cards_at: number;
  /** Unix seconds. */
  computed_at: number;
  /** The node has more or fewer cards now. */
  stale: boolean;
}

/** Cards being made for all nodes of a map that have none. */
export interface MapFillStatus {
  mindmap_id: number;
  running: boolean;
  /** Nodes done, of those to do. */
  done: number;
  total: number;
  cards: number;
  /** What the last run could not do, and why; empty when it has done all. */
  error: string;
}
