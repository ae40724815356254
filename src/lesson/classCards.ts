/** The flashcards that a class leaves behind. They enter review when the learner collects them. */
import { broadcast } from '../base/events.ts';
import { joinWork } from '../base/joinWork.ts';
import { generateForSessionEnd } from '../cards/generate.ts';
import { isForgotten } from '../cards/grade.ts';
import type { GeneratedCard } from '../cards/validateCards.ts';
import { lessonSourceText } from '../course/lessonSource.ts';
import { insertFlashcard, listCourseFlashcards } from '../db/cards/flashcards.ts';
import { listOutline } from '../db/maps/mindmaps.ts';
import { getSession, isCarded, markCarded } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { LearningSession, Lesson, QuizQuestion } from '../shared/records/learning.ts';
import { lessonOf } from './sessions.ts';

/** After a few weeks a course has more than a model can keep in mind. */
const MOST_CARDS_TOLD = 150;

/** By class and the number of its messages. */
const closings = new Map<string, Promise<void>>();

export function insertClassCards(
  { id, course_id, current_segment_id }: LearningSession,
  lesson: Lesson | null,
  cards: readonly GeneratedCard[],
): QuizQuestion[] {
  const insert = ({ front, back, questionType, options, correctAnswer, nodeId, importance }: GeneratedCard) =>
    insertFlashcard({
      course_id,
      lesson_id: lesson?.id ?? null,
      node_id: nodeId,
      segment_id: current_segment_id ?? 0,
      session_id: id,
      front,
      back,
      question_type: questionType,
      options,
      correct_answer: correctAnswer,
      importance,
    });
  const questions = storeTogether(() =>
    cards.map((card) => {
      const { id: card_id, front, question_type, options, node_id } = insert(card);
      return { card_id, front, question_type, options, node_id };
    }),
  );
  // The map shows how many cards each node has.
  broadcast('review:changed', { card_id: 0, rating: 0 });
  return questions;
}

/** What was asked in the course, with whether he still gets it wrong. What hangs on the given nodes comes first. */
export function askedBefore(courseId: number, nodes: readonly { id: number }[] = []) {
  const nodeIds = nodes.map(({ id }) => id);
  const cards = listCourseFlashcards(courseId, nodeIds, MOST_CARDS_TOLD);
  return cards.map((card) => ({ ...card, isAnsweredWrong: isForgotten(card.id) }));
}

/** When a class ends: what was hard in it comes back later. Goes on by itself and never fails. */
export async function makeSessionCards(session: LearningSession): Promise<void> {
  // Who has only looked in once more has been given them.
  if (isCarded(session)) return;
  // With the words by which it has ended.
  const said = getSession(session.id)?.messages.length ?? 0;
  await joinWork(closings, `${session.id}/${said}`, () => closeWithCards(session, said));
}

async function closeWithCards(session: LearningSession, said: number): Promise<void> {
  try {
    const lesson = lessonOf(session);
    const plan = lesson?.lesson_plan ?? null;
    const nodes = session.mindmap_id === null ? [] : listOutline(session.mindmap_id);
    const cards = await generateForSessionEnd({
      lesson: lesson && {
        title: lesson.title,
        goal: lesson.goal || plan?.goal || '',
        plan,
        sourceText: lessonSourceText(lesson),
      },
      messages: session.messages,
      nodes: nodes.map(({ id, title }) => ({ id, title })),
      existingCards: askedBefore(session.course_id),
    });
    markCarded(session.id, said);
    if (cards.length === 0) return;
    insertClassCards(session, lesson, cards);
    log.info(`[LearningController] 下课，会话 ${session.id} 出了 ${cards.length} 张巩固卡`);
  } catch (error) {
    log.warn(`[LearningController] 下课巩固卡出失败，这一课没有额外卡片：${errorMessage(error)}`);
  }
}
