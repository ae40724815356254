/** Recalling a whole node from memory, with a coach who asks and never tells. Times are Unix seconds. */
import type { Grade, ReviewStats } from './flashcard.ts';

/** Of ten points: from here on a node counts as recalled. */
export const RECALLED_AT = 6;

/** What the canvas lights when it is recalled: a sentence of the node's summary, or one of its children. */
export interface RecallPoint {
  /** "s0", "s1" … for the sentences, "c12" for the child 12. */
  id: string;
  kind: 'sentence' | 'child';
  text: string;
  /** What a child says. */
  hint?: string;
}

/** What gets a score of its own: the node itself, and each of its children. */
export interface RecallKnowledge {
  /** "n12" for the node 12. */
  id: string;
  node_id: number;
  kind: 'scope' | 'child';
  title: string;
  /** The points that belong to it. */
  parts: string[];
}

export interface RecallSettlement {
  /** Of the knowledge. */
  id: string;
  node_id: number;
  title: string;
  /** 0 to 10. */
  score: number;
  /** "him": the learner has said it, "ai": he gave up and was told. */
  source: 'him' | 'ai';
  /** How far he got, and what was missing; both empty when he has said it all. */
  ok: string;
  gap: string;
}

export interface RecallMistake {
  said: string;
  correct: string;
  /** The knowledge that it is about, or empty. */
  point: string;
}

/** One exchange: the learner's answer, what became of it, and the next question. The first one only asks. */
export interface RecallTurn {
  question: string;
  answer: string;
  feedback: string;
  /** The points that this turn has lit. */
  lit: string[];
  /** Those of them that the learner was told. */
  told?: string[];
  wrong: RecallMistake[];
  settled: RecallSettlement[];
}

export interface RecallSession {
  session_id: number;
  node_id: number;
  title: string;
  points: RecallPoint[];
  knowledge: RecallKnowledge[];
  /** Who asks; null = the program's own coach. */
  agent_id: number | null;
  lit: string[];
  settled: RecallSettlement[];
  /** It was under way already. */
  resumed: boolean;
  turns: RecallTurn[];
  /** What the coach is thinking about: the learner's words, or empty when he is to tell the rest. Null for nothing. */
  asked: string | null;
  /** Once it has ended. */
  grade: RecallGrade | null;
}

/** A turn of the learner with its outcome, and how far the recall has come by it. */
export interface RecallProgress extends Omit<RecallTurn, 'answer' | 'lit' | 'told' | 'settled'> {
  new_lit: RecallPoint[];
  new_settled: RecallSettlement[];
  lit: string[];
  settled: RecallSettlement[];
  /** Nothing is left to recall. */
  done: boolean;
}

export interface RecallAspect {
  recalled: string[];
  missed: string[];
  wrong: Pick<RecallMistake, 'said' | 'correct'>[];
}

export interface RecallGrade {
  node_id: number;
  title: string;
  rating: Grade;
  /** Of the node's own text, 0 to 10; null when it has none. */
  score: number | null;
  /** How well the node's own text was recalled. */
  content: RecallAspect;
  children: RecallAspect;
  /** Advice for the next time, which attempts of old may have. */
  thread: string;
  next_review: number | null;
}

export interface RecallEnd extends Pick<RecallTurn, 'feedback' | 'settled'> {
  grade: RecallGrade;
}

export interface RecallAttempt extends Omit<RecallGrade, 'node_id' | 'score'> {
  id: number;
  node_id: number | null;
  /** The whole talk. */
  answer: string;
  created_at: number;
}

/** How a node's recalls have gone so far. */
export interface NodeRecallStatus {
  node_id: number;
  attempts: number;
  last_rating: Grade | null;
  /** Null = due at once. */
  next_review: number | null;
}

export interface RecallDueItem extends NodeRecallStatus {
  title: string;
  mindmap_id: number;
  mindmap_title: string;
  /** Empty for a root. */
  parent_title: string;
}

/** Of the nodes that were ever recalled. */
export type RecallStats = Omit<ReviewStats, 'uncollected' | 'next_due'>;
