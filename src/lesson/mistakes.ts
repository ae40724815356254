/** What the learner has got wrong in a course and not set right since: in quizzes, in review and in exams. */
import { wasForgotten } from '../cards/fsrs.ts';
import {
  type AnsweredCard,
  type CourseCard,
  listAnsweredCards,
  listCardsInLearning,
  listWeakAnswers,
  type WeakAnswer,
} from '../db/learnerMistakes.ts';

/** Of other lessons. */
const MOST_EARLIER_MISTAKES = 12;
const MOST_ANSWERS_SINCE = 2;

interface Failed {
  /** Asks for what he got wrong. */
  cardId: number | null;
  nodeId: number | null;
  /** It was in the lesson that is taught now. */
  isHere: boolean;
  /** Another one in which it was; empty for an exam. */
  lesson: string;
  /** In Unix seconds. */
  time: number;
  question: string;
  /** What would have been right. */
  correction: string;
}

export interface Mistake extends Failed {
  /** What else he was asked about the same knowledge point and has answered rightly since, the last one first. */
  rightSince: readonly AnsweredCard[];
}

/** Those of other lessons come first. */
export function listMistakes(courseId: number, lessonId: number): Mistake[] {
  const cards = listCardsInLearning(courseId).filter(wasForgotten);
  const forgotten = new Set<number | null>(cards.map(({ id }) => id));
  // The card that was made for an answer asks for the same.
  const answers = listWeakAnswers(courseId).filter(({ card_id }) => !forgotten.has(card_id));
  const all = [...cards.map((card) => onCard(card, lessonId)), ...answers.map(inExam)].sort(
    (a, b) => a.time - b.time,
  );
  const earlier = all.filter(({ isHere }) => !isHere).slice(-MOST_EARLIER_MISTAKES);
  const told = [...earlier, ...all.filter(({ isHere }) => isHere)];

  const answered = listAnsweredCards(told.flatMap(({ nodeId }) => nodeId ?? []));
  const right = answered.filter((card) => !wasForgotten(card));
  return told.flatMap((failed) => {
    const isSince = (card: AnsweredCard) => card.node_id === failed.nodeId && card.last_review > failed.time;
    const since = right.filter(isSince);
    // The card that was made for the answer of an exam.
    if (since.some(({ id }) => id === failed.cardId)) return [];
    return { ...failed, rightSince: since.slice(0, MOST_ANSWERS_SINCE) };
  });
}

function onCard(
  { id, node_id, lesson_id, lesson, front, correct_answer, last_review }: CourseCard,
  lessonId: number,
): Failed {
  const isHere = lesson_id === lessonId;
  return {
    cardId: id,
    nodeId: node_id,
    isHere,
    lesson: isHere ? '' : lesson || '已删除',
    time: last_review,
    question: front,
    correction: `正确的是：${correct_answer}`,
  };
}

function inExam({ node_id, card_id, question, score, feedback, graded_at }: WeakAnswer): Failed {
  return {
    cardId: card_id,
    nodeId: node_id,
    isHere: false,
    lesson: '',
    time: graded_at,
    question: `考试：${question}`,
    correction: `10 分里得了 ${score} 分：${feedback}`,
  };
}
