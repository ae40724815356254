/** Reads what the model says about the answers of a paper. */
import type { ReplyOf } from '../../ai/modelFields.ts';
import type { examGrade } from '../../ai/prompts/learning/exam.ts';
import { limits } from '../../ai/prompts/limits.ts';
import type { ProposedCard } from '../../cards/validateCards.ts';
import { log } from '../../shared/log.ts';
import { textOrNumber, trimmedText } from '../../shared/looseValues.ts';
import { renderMathAsText } from '../../shared/mathText.ts';
import type { ExamAnswer } from '../../shared/records/exam.ts';

type ProposedGrade = ReplyOf<typeof examGrade.schema>['grades'][number];

export interface MatchedGrade {
  ordinal: number;
  score: number | null;
  feedback: string;
  /** For what a scored answer lacked. */
  card: ProposedCard | null;
}

/**
 * One for each answer: the first that the model gave for it. An answer without one stays without a score; one that was
 * left blank has 0 points, whatever the model says, or doesn't.
 */
export function matchExamGrades(
  answers: readonly Pick<ExamAnswer, 'ordinal' | 'answer'>[],
  grades: readonly ProposedGrade[],
): MatchedGrade[] {
  return answers.map(({ ordinal, answer }) => {
    const isBlank = answer.trim() === '';
    const grade = grades.find(
      (each) => textOrNumber(each.ordinal) !== '' && Number(each.ordinal) === ordinal,
    );
    if (!grade && !isBlank) {
      log.warn(`[ExamGrade] 第 ${ordinal} 题模型没交批改结果，这一题按未批改记`);
    }
    const score = isBlank ? 0 : normalizeExamScore(grade?.score);
    const isIncomplete = score !== null && score < 10;
    return {
      ordinal,
      score,
      feedback: renderMathAsText(trimmedText(grade?.feedback)),
      card: (isIncomplete && grade?.card) || null,
    };
  });
}

/**
 * The question itself, for an answer that lacked something and got no card that can be asked, as happens to blank ones. Its
 * points are to be found among those of the other questions.
 */
export function cardOfPaper(
  { question, reference, node_id, node_title }: ExamAnswer,
  paper: readonly ExamAnswer[],
): ProposedCard {
  const references = new Set([reference, ...paper.map((other) => other.reference)]);
  return {
    front: `${question}要讲到的是哪几点？`,
    back: '考试里这一题没有答全。',
    question_type: 'single_choice',
    options: [...references].slice(0, limits.MAX_OPTIONS),
    correct_answer: reference,
    node_id,
    node_title,
    importance: 2,
  };
}

/** 0 to 10; an empty text counts as 0, and what is no number as no score. */
function normalizeExamScore(value: unknown): number | null {
  const score = typeof value === 'string' ? Number(value) : value;
  if (typeof score !== 'number' || !Number.isFinite(score)) return null;
  return Math.min(Math.max(Math.round(score), 0), 10);
}

/** The mean of the scores out of 100, with one decimal; null without any. */
export function examTotalScore(scores: readonly (number | null)[]): number | null {
  const known = scores.filter((score) => score !== null);
  if (known.length === 0) return null;
  const sum = known.reduce((total, score) => total + score, 0);
  return Math.round((sum / known.length) * 100) / 10;
}
