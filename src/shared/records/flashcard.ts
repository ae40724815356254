export interface Flashcard {
  id: number;
  course_id: number | null;
  lesson_id: number | null;
  node_id: number | null;
  segment_id: number | null;
  front: string;
  back: string;
  question_type: string;
  options: string[];
  correct_answer: string;
  created_at: string;
  /** 0 to 3; 0 takes the card out of review. */
  importance: number;
  /** 1 = taken into the learner's deck. */
  collected: number;
}
