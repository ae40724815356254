/** Strong nodes without which a map has no exam. */
export const MIN_EXAM_NODES = 4;
/** Of ten points; less doesn't count as passed. */
export const EXAM_PASS_MEAN = 7;

export type ExamStatus = 'papered' | 'answering' | 'grading' | 'graded' | 'failed';

export interface ExamAnswer {
  /** Its place on the paper, from 1. */
  ordinal: number;
  node_id: number | null;
  /** Empty when the node is gone. */
  node_title: string;
  question: string;
  /** What the grading goes by. */
  reference: string;
  answer: string;
  /** 0 to 10; null while it has none. */
  score: number | null;
  feedback: string;
  /** The card made for what the answer lacked. */
  card_id: number | null;
  /** 1 = it takes part in review. */
  card_live: number;
}

/** Times are Unix seconds. */
export interface ExamPaper {
  id: number;
  mindmap_id: number;
  status: ExamStatus;
  /** 0 to 100, with one decimal; null without a score. */
  total: number | null;
  /** Why the last grading has failed; it stays when a later one succeeds. */
  error: string;
  created_at: number;
  graded_at: number | null;
  answers: ExamAnswer[];
}

/** How far a map is ready for an exam. */
export interface ExamMap {
  mindmap_id: number;
  title: string;
  strong_nodes: number;
  /** Strong nodes that no exam has asked about. */
  untested_nodes: number;
  carded_nodes: number;
  /** The probability of recall from which a node is strong. */
  threshold: number;
  last_total: number | null;
}
