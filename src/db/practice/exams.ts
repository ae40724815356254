/** Exams on the knowledge points of a map: their papers, what the learner wrote, and the grades. */
import type { ExamAnswer, ExamPaper } from '../../shared/records/exam.ts';
import { ACTIVE_CARD_SQL } from '../cards/flashcards.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds } from '../time.ts';
import { insertRow } from '../writeRows.ts';

const MOST_LISTED = 20;
const ERROR_MAX_CHARS = 500;

/**
 * The keys are spread into the row as they are, so they must be column names of exam_answers.
 */
export type ExamQuestion = Pick<ExamAnswer, 'question' | 'reference'> & { node_id: number };
export type ExamGrade = Pick<ExamAnswer, 'ordinal' | 'score' | 'feedback' | 'card_id'>;

/**
 * Stores a paper and its questions in one transaction. Ordinals start at 1 and follow the order
 * given; handing in and grading find an answer by exam and ordinal, so they must stay as they are.
 */
export function insertExam(mindmapId: number, questions: readonly ExamQuestion[]): ExamPaper {
  const created_at = nowUnixSeconds();
  return storeTogether(() => {
    const exam_id = insertRow('exams', { mindmap_id: mindmapId, status: 'answering', created_at });
    for (const [index, question] of questions.entries()) {
      insertRow('exam_answers', { ...question, exam_id, ordinal: index + 1, created_at });
    }
    // Read back rather than put together here, since the title of the node and card_live come from
    // other tables.
    return getExam(exam_id)!;
  });
}

export function getExam(id: number): ExamPaper | null {
  const database = getDatabase();
  const exam = database
    .prepare('SELECT id, mindmap_id, status, total, error, created_at, graded_at FROM exams WHERE id = ?')
    .get(id) as Omit<ExamPaper, 'answers'> | undefined;
  if (!exam) return null;
  // The left join keeps questions whose node has been deleted, with an empty title. card_live is 0
  // when there is no card or its row is gone.
  const answers = database
    .prepare(
      `SELECT a.ordinal, a.node_id, COALESCE(n.title, '') AS node_title, a.question, a.reference, a.answer, a.score,
         a.feedback, a.card_id,
         COALESCE((SELECT ${ACTIVE_CARD_SQL} FROM flashcards f WHERE f.id = a.card_id), 0) AS card_live
       FROM exam_answers a LEFT JOIN nodes n ON n.id = a.node_id WHERE a.exam_id = ? ORDER BY a.ordinal`,
    )
    .all(id) as ExamAnswer[];
  return { ...exam, answers };
}

/** Newest first. */
export function listExams(mindmapId: number): ExamPaper[] {
  const ids = getDatabase()
    .prepare('SELECT id FROM exams WHERE mindmap_id = ? ORDER BY id DESC LIMIT ?')
    .pluck()
    .all(mindmapId, MOST_LISTED) as number[];
  // Each paper takes two queries of its own, so a full list of 20 costs 41 in all.
  return ids.map((id) => getExam(id)!);
}

/**
 * Failed exams count as unfinished too, as do those being answered or graded. The newest one wins.
 */
export function findUnfinishedExam(mindmapId: number): ExamPaper | null {
  const id = getDatabase()
    .prepare(`SELECT id FROM exams WHERE mindmap_id = ? AND status <> 'graded' ORDER BY id DESC LIMIT 1`)
    .pluck()
    .get(mindmapId) as number | undefined;
  return id === undefined ? null : getExam(id);
}

/** Questions that are not among the answers keep what was written before. */
export function handInExam(id: number, answers: readonly Pick<ExamAnswer, 'ordinal' | 'answer'>[]): void {
  const database = getDatabase();
  const write = database.prepare('UPDATE exam_answers SET answer = ? WHERE exam_id = ? AND ordinal = ?');
  // The answers and the new status are stored together, so an exam never stands at grading with
  // only some of them written.
  storeTogether(() => {
    for (const { ordinal, answer } of answers) write.run(answer, id, ordinal);
    database.prepare(`UPDATE exams SET status = 'grading' WHERE id = ?`).run(id);
  });
}

/**
 * Touches an exam only while it is being graded: a failure told late can't overwrite grades that
 * are already saved.
 */
export function failExam(id: number, error: string): void {
  getDatabase()
    .prepare(`UPDATE exams SET status = 'failed', error = ? WHERE id = ? AND status = 'grading'`)
    .run(error.slice(0, ERROR_MAX_CHARS), id);
}

/** Nobody grades them any more. */
export function failUngradedExams(error: string): void {
  getDatabase().prepare(`UPDATE exams SET status = 'failed', error = ? WHERE status = 'grading'`).run(error);
}

/** The caller makes the cards in the same transaction. */
export function saveExamGrades(id: number, grades: readonly ExamGrade[], total: number | null): void {
  const database = getDatabase();
  // Answers without a grade in the list keep their score, feedback and card.
  const write = database.prepare(
    `UPDATE exam_answers SET score = @score, feedback = @feedback, card_id = @card_id
     WHERE exam_id = @id AND ordinal = @ordinal`,
  );
  for (const grade of grades) write.run({ ...grade, id });
  database
    .prepare(`UPDATE exams SET status = 'graded', total = ?, graded_at = ? WHERE id = ?`)
    .run(total, nowUnixSeconds(), id);
}

/**
 * Exams without a total are passed over, so the answer may come from an older one: if exam 7 has
 * 80 and exam 8 has null, this gives 80. Null when no exam of the map has a total.
 */
export function lastExamTotal(mindmapId: number): number | null {
  const total = getDatabase()
    .prepare('SELECT total FROM exams WHERE mindmap_id = ? AND total IS NOT NULL ORDER BY id DESC LIMIT 1')
    .pluck()
    .get(mindmapId) as number | undefined;
  return total ?? null;
}

/** When each node was last asked about, also on a paper that nobody has graded. */
export function lastExamTimesByNode(mindmapId: number): Map<number, number> {
  // Counts from when the paper was made, not from its grading. Raw rows are pairs of node and
  // time, just what the Map takes.
  const rows = getDatabase()
    .prepare(
      `SELECT a.node_id, MAX(e.created_at) FROM exams e JOIN exam_answers a ON a.exam_id = e.id
       WHERE e.mindmap_id = ? AND a.node_id IS NOT NULL GROUP BY a.node_id`,
    )
    .raw()
    .all(mindmapId);
  return new Map(rows as [number, number][]);
}

/** How each node did in the graded exams. */
export function examStatsByNode(mindmapId: number): Map<number, { sittings: number; mean: number | null }> {
  // A paper can ask about a node more than once, so sittings counts distinct exams while the mean
  // runs over answers. With 60 and 80 in one exam and 100 in another, that is 2 sittings and a
  // mean of 80. AVG skips null scores, and gives null when there are no others.
  const rows = getDatabase()
    .prepare(
      `SELECT a.node_id, COUNT(DISTINCT e.id) AS sittings, AVG(a.score) AS mean
       FROM exams e JOIN exam_answers a ON a.exam_id = e.id
       WHERE e.mindmap_id = ? AND e.status = 'graded' AND a.node_id IS NOT NULL GROUP BY a.node_id`,
    )
    .all(mindmapId) as { node_id: number; sittings: number; mean: number | null }[];
  return new Map(rows.map(({ node_id, ...stats }) => [node_id, stats]));
}
