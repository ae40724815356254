/**
 * Grades the papers that learners hand in. An exam never changes the schedule of a card: what an answer lacked becomes a
 * new one.
 */
import { askModel } from '../../ai/askModel.ts';
import { examGrade } from '../../ai/prompts/learning/exam.ts';
import { broadcast } from '../../base/events.ts';
import { joinWork } from '../../base/joinWork.ts';
import { type ProposedCard, validateCards } from '../../cards/validateCards.ts';
import { insertFlashcard, setFlashcardsCollected, updateFlashcard } from '../../db/cards/flashcards.ts';
import { learningContextOf } from '../../db/cards/learningContext.ts';
import { type ExamGrade, failExam, getExam, handInExam, saveExamGrades } from '../../db/practice/exams.ts';
import { failureMessage, noteEnd } from '../../db/storageFailure.ts';
import { storeTogether } from '../../db/storeTogether.ts';
import { log } from '../../shared/log.ts';
import type { ExamAnswer, ExamPaper } from '../../shared/records/exam.ts';
import { cardOfPaper, examTotalScore, type MatchedGrade, matchExamGrades } from './grades.ts';
import { type ExamMaterial, examMaterial } from './material.ts';

const papersBeingGraded = new Map<number, Promise<ExamPaper>>();

/**
 * Gives the graded paper. One that is graded already stays as it is; one whose grading has failed is graded again. New
 * cards are collected with the grades on demand: whoever has asked may be gone by then.
 */
export async function submit(
  examId: number,
  answers: readonly Pick<ExamAnswer, 'ordinal' | 'answer'>[],
  collectsCards = false,
): Promise<ExamPaper> {
  return joinWork(papersBeingGraded, examId, async () => {
    const paper = getExam(examId);
    if (!paper) throw new Error('这场考试已经不在了');
    if (paper.status === 'graded') return paper;
    handInExam(examId, answers);
    try {
      return await gradePaper(getExam(examId)!, collectsCards);
    } catch (error) {
      noteEnd(() => failExam(examId, failureMessage(error)));
      throw error;
    }
  });
}

async function gradePaper(
  { id, mindmap_id, answers }: ExamPaper,
  collectsCards: boolean,
): Promise<ExamPaper> {
  const nodeIds = new Set(answers.flatMap(({ node_id }) => node_id ?? []));
  const nodes = [...nodeIds].map(examMaterial);
  const title = '考试 · 批改';
  const emptyMessage = `${title}返回空结果`;
  const { reply } = await askModel({
    title,
    spec: examGrade,
    payload: {
      answers: answers.map(({ ordinal, node_id, question, reference, answer }) => ({
        ordinal,
        node_id,
        question,
        reference,
        answer,
      })),
      nodes,
    },
    emptyMessage,
    taskType: 'exam',
    mindmapId: mindmap_id,
  });
  const matched = matchExamGrades(answers, reply.grades);
  const written = matched.filter((_, index) => answers[index]!.answer.trim() !== '');
  const isUngraded = written.length > 0 && written.every(({ score }) => score === null);
  if (reply.grades.length === 0 || isUngraded) throw new Error(emptyMessage);

  const total = examTotalScore(matched.map(({ score }) => score));
  const grades = storeTogether(() => {
    const written = matched.map((grade, index) => {
      const answer = answers[index]!;
      const isWeak = grade.score !== null && grade.score < 10;
      // Who collects the cards has been promised one for each weak answer.
      const spare = collectsCards && isWeak ? cardOfPaper(answer, answers) : null;
      return withCard(grade, spare, answer, nodes);
    });
    saveExamGrades(id, written, total);
    if (collectsCards) {
      setFlashcardsCollected(
        written.flatMap(({ card_id }) => card_id ?? []),
        true,
      );
    }
    return written;
  });
  const scored = grades.filter(({ score }) => score !== null).length;
  const cards = grades.filter(({ card_id }) => card_id !== null).length;
  log.info(
    `[ExamService] 考试 #${id} 批改完成：${scored}/${grades.length} 题有分，成绩 ${total ?? '—'}，补出 ${cards} 张卡`,
  );
  if (cards > 0) broadcast('review:changed', { card_id: 0, rating: 0 });
  return getExam(id)!;
}

/** Makes the card that the grade proposes if it can be answered, else the spare one. */
function withCard(
  { card: proposed, ...grade }: MatchedGrade,
  spare: ProposedCard | null,
  answer: ExamAnswer,
  nodes: readonly ExamMaterial[],
): ExamGrade {
  const validated = (card: ProposedCard | null) => card && validateCards([card], nodes, 'ExamGrade').cards[0];
  const card = validated(proposed) ?? validated(spare);
  if (!card) return { ...grade, card_id: null };
  const { nodeId, questionType: question_type, correctAnswer: correct_answer, ...texts } = card;
  const content = { ...texts, question_type, correct_answer, node_id: answer.node_id ?? nodeId };
  // A grading that was interrupted in an earlier version has left its cards.
  const isKept = answer.card_id !== null && updateFlashcard(answer.card_id, content);
  const card_id = isKept
    ? answer.card_id
    : insertFlashcard({ ...learningContextOf(content.node_id), ...content }).id;
  return { ...grade, card_id };
}
