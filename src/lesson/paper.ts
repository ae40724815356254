/** A quiz that the learner hands in: it is scored, its cards are graded, and the tutor goes through it. */
import { getDefaultProvider } from '../ai/providers.ts';
import { broadcast } from '../base/events.ts';
import { grade } from '../cards/grade.ts';
import { getCorrectAnswers, setFlashcardsCollected } from '../db/cards/flashcards.ts';
import { changeMessages } from '../db/sessions.ts';
import { noteAttendance } from '../practice/goals/attendance.ts';
import { log } from '../shared/log.ts';
import { trimmedText } from '../shared/looseValues.ts';
import { renderQuizTranscript } from '../shared/quiz.ts';
import type { QuizAnswer, QuizPick, QuizQuestion, TurnResult } from '../shared/records/learning.ts';
import { lessonOf, requireOpenSession, requireSession } from './sessions.ts';
import { askTutor, keepTurn, type LearnerWords } from './teach.ts';

const GOOD = 3;
const AGAIN = 1;

/** What an AI answers in the learner's place says nothing about his memory: with `isAttended` false no card is graded. */
export async function answerQuiz(
  sessionId: number,
  messageIndex: number,
  picks: readonly QuizPick[],
  words: LearnerWords,
  isAttended = true,
): Promise<TurnResult> {
  getDefaultProvider();
  const paper = requireOpenSession(sessionId).messages[messageIndex];
  if (!paper?.quiz?.questions.length) throw new Error('这条消息不是一份随堂测验');
  if (paper.quiz.answers) throw new Error('这份测验已经交过了');

  const expected = getCorrectAnswers(paper.quiz.questions.map(({ card_id }) => card_id));
  const questions = paper.quiz.questions.filter(({ card_id }) => expected.has(card_id));
  const answers = scoreQuizPicks(questions, expected, picks);
  const content = renderQuizTranscript(questions, answers);
  changeMessages(sessionId, (stored) => {
    const quiz = { questions, answers, handedInAt: stored.length };
    return stored.with(messageIndex, { ...paper, content, quiz });
  });
  if (isAttended) {
    noteAttendance(requireSession(sessionId));
    gradeCards(answers);
  } else log.info(`[LearningController] AI替身上课交卷：这批 ${answers.length} 题的判分不进复习排期`);

  const session = requireSession(sessionId);
  const lesson = questions.length > 0 ? lessonOf(session) : null;
  if (!lesson) {
    return { reply: null, session, lesson: null, segment: null, appliedNodeChanges: [], answers };
  }
  const answered = await askTutor(session, lesson, words);
  const { reply, nodeProposals: proposals } = answered.turn;
  // Whatever the tutor wants to do now, the class stays where it is.
  const result = keepTurn(answered, {
    reply: () => reply,
    proposals,
    step: answered.stepIndex,
    isJudged: false,
    finished: [],
  });
  return { ...result, answers };
}

/** One answer for each question. A later pick for a card replaces an earlier one. */
function scoreQuizPicks(
  questions: readonly QuizQuestion[],
  correctAnswers: ReadonlyMap<number, string>,
  picks: readonly QuizPick[],
): QuizAnswer[] {
  const pickedFor = new Map(picks.map(({ card_id, picked }) => [card_id, trimmedText(picked)]));
  return questions.map(({ card_id }) => {
    const picked = pickedFor.get(card_id) ?? '';
    const expected = trimmedText(correctAnswers.get(card_id));
    return { card_id, picked, expected, correct: picked !== '' && picked === expected };
  });
}

/** What the learner didn't know comes back without a further press. Where he has picked nothing, there is nothing to grade. */
function gradeCards(answers: readonly QuizAnswer[]): void {
  for (const { card_id, picked, correct } of answers) {
    try {
      if (picked) grade(card_id, correct ? GOOD : AGAIN);
      if (!correct) setFlashcardsCollected([card_id], true);
    } catch (error) {
      log.warn(`[LearningController] 随堂测验第 ${card_id} 题写 FSRS 失败：`, error);
    }
  }
  broadcast('review:changed', { card_id: 0, rating: 0 });
}
