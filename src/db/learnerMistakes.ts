/** What the learner has answered in quizzes, in review and in exams, as far as it tells what he doesn't know. */
import type { Schedule } from '../shared/records/flashcard.ts';
import { WANTED_CARD_SQL } from './cards/flashcards.ts';
import { getDatabase } from './index.ts';
import { SCHEDULE_COLUMNS } from './schema/review.ts';

/** A flashcard that he has answered. */
export interface AnsweredCard extends Schedule {
  id: number;
  node_id: number | null;
  front: string;
  correct_answer: string;
  last_review: number;
}

export type CourseCard = AnsweredCard & { lesson_id: number | null; lesson: string };

const ANSWERED_CARD = ['id', 'node_id', 'front', 'correct_answer', ...Object.keys(SCHEDULE_COLUMNS)].map(
  (column) => `f.${column}`,
);

/** Those of a course that are being learned, or learned once more. */
export function listCardsInLearning(courseId: number): CourseCard[] {
  return getDatabase()
    .prepare(
      `SELECT ${ANSWERED_CARD}, f.lesson_id, COALESCE(l.title, '') AS lesson
       FROM flashcards f LEFT JOIN learning_lessons l ON l.id = f.lesson_id
       WHERE f.course_id = ? AND f.state IN (1, 3) AND ${WANTED_CARD_SQL}`,
    )
    .all(courseId) as CourseCard[];
}

/** The last one first. */
export function listAnsweredCards(nodeIds: readonly number[]): AnsweredCard[] {
  return getDatabase()
    .prepare(
      `SELECT ${ANSWERED_CARD} FROM flashcards f
       WHERE f.node_id IN (SELECT value FROM json_each(?)) AND f.last_review IS NOT NULL
       ORDER BY f.last_review DESC, f.id DESC`,
    )
    .all(JSON.stringify(nodeIds)) as AnsweredCard[];
}

export interface WeakAnswer {
  node_id: number;
  /** Made for what the answer lacked. */
  card_id: number | null;
  question: string;
  score: number;
  feedback: string;
  graded_at: number;
}

/** What he has answered, but not completely, in the last exam on each knowledge point of a course. */
export function listWeakAnswers(courseId: number): WeakAnswer[] {
  return getDatabase()
    .prepare(
      `SELECT node_id, card_id, question, score, feedback, graded_at FROM (
         SELECT a.*, e.graded_at, MAX(e.id) OVER (PARTITION BY a.node_id) AS last_exam
         FROM exam_answers a JOIN exams e ON e.id = a.exam_id WHERE e.status = 'graded'
       ) a
       WHERE exam_id = last_exam AND score < 10 AND TRIM(answer) <> ''
         AND EXISTS (SELECT 1 FROM flashcards f WHERE f.node_id = a.node_id AND f.course_id = ?)`,
    )
    .all(courseId) as WeakAnswer[];
}
