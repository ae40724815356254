/** Sets exams in the learner's own words, on knowledge points whose cards he remembers. */
import { askModel } from '../../ai/askModel.ts';
import { examPaper } from '../../ai/prompts/learning/exam.ts';
import { joinWork } from '../../base/joinWork.ts';
import { readNodeCards } from '../../cards/mastery.ts';
import {
  type ExamQuestion,
  findUnfinishedExam,
  insertExam,
  lastExamTimesByNode,
} from '../../db/practice/exams.ts';
import { resolveNodeRef } from '../../maps/nodeRefs.ts';
import { log } from '../../shared/log.ts';
import { trimmedText } from '../../shared/looseValues.ts';
import { renderMathAsText } from '../../shared/mathText.ts';
import { type ExamPaper, MIN_EXAM_NODES } from '../../shared/records/exam.ts';
import { pickExamNodes, strongNodes } from './examNodes.ts';
import { type ExamMaterial, examMaterial } from './material.ts';

const papersBeingSet = new Map<number, Promise<ExamPaper>>();

/** A paper that is not graded yet comes back instead of a new one. */
export async function start(mindmapId: number): Promise<ExamPaper> {
  return findUnfinishedExam(mindmapId) ?? joinWork(papersBeingSet, mindmapId, () => setPaper(mindmapId));
}

async function setPaper(mindmapId: number): Promise<ExamPaper> {
  const strong = strongNodes(mindmapId, readNodeCards(mindmapId));
  if (strong.length < MIN_EXAM_NODES) {
    throw new Error(
      `这张图上练稳的知识点只有 ${strong.length} 个，凑不出一场（至少 ${MIN_EXAM_NODES} 个）。先把到期复习的卡答上去，每张卡都答稳了的知识点才能进考卷。`,
    );
  }
  const nodes = pickExamNodes(strong, lastExamTimesByNode(mindmapId)).map(({ node_id }) =>
    examMaterial(node_id),
  );
  const title = '考试 · 出题';
  const { reply } = await askModel({
    title,
    spec: examPaper,
    payload: { nodes },
    emptyMessage: `${title}返回空结果`,
    taskType: 'exam',
    mindmapId,
  });
  const questions = validateExamQuestions(reply.questions, nodes);
  if (questions.length === 0) throw new Error('这次没能出可用的题目，请再试一次');
  const paper = insertExam(mindmapId, questions);
  log.info(`[ExamService] 考试 #${paper.id}（导图 ${mindmapId}）出卷 ${questions.length} 道题`);
  return paper;
}

function validateExamQuestions(
  proposed: readonly { node_id: unknown; node_title: unknown; question: unknown; reference: unknown }[],
  nodes: readonly ExamMaterial[],
): ExamQuestion[] {
  return proposed.flatMap((item) => {
    const node_id = resolveNodeRef(item, nodes);
    const question = renderMathAsText(trimmedText(item.question));
    const reference = trimmedText(item.reference);
    if (node_id !== null && question && reference) return { node_id, question, reference };
    log.warn(`[ExamPaper] 丢弃不合格题目（考点挂不上或题面/判分依据为空）：${question.slice(0, 40)}`);
    return [];
  });
}
