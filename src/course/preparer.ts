/**
 * Makes the plan of a lesson: which steps it takes, and which rests on which. A plan with faults in its structure is sent
 * back once; what is then still wrong is noted, and the lesson is taught all the same.
 */
import { askModel } from '../ai/askModel.ts';
import { lessonPlan } from '../ai/prompts/learning/lessonPreparation.ts';
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { joinWork } from '../base/joinWork.ts';
import { getLesson, saveLessonPlan, setLessonPlanStatus } from '../db/course/lessons.ts';
import { failureMessage } from '../db/storageFailure.ts';
import { log } from '../shared/log.ts';
import type { Lesson, LessonPlan } from '../shared/records/learning.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { lessonSourceText } from './lessonSource.ts';
import { formatPlanIssues, hasBlockers, lintLessonPlan, type PlanIssue } from './plan/lint.ts';
import { normalizeLessonPlan } from './plan/normalize.ts';
import { breakCircles } from './plan/order.ts';
import { renderLessonPlace } from './plan/place.ts';

const TITLE = '学习 · 备课教案';
/** A page has no room for more. */
const MOST_ISSUES_NOTED = 5;

const preparations = new Map<number, Promise<void>>();

export function isPrepared({ plan_status, lesson_plan }: Lesson): boolean {
  return plan_status === 'ready' && lesson_plan !== null;
}

/**
 * Gives the lesson with its plan, made now unless it is there; null when there is no such lesson. A failure stands in the
 * lesson and is tried again by the next call. Whoever asks while the plan is being made waits for it. `underWay` is the
 * lesson from which the learner will come to this one.
 */
export async function prepare(lessonId: number, underWay = lessonId): Promise<Lesson | null> {
  const lesson = getLesson(lessonId);
  if (!lesson || isPrepared(lesson)) return lesson;
  await joinWork(preparations, lessonId, () => makePlan(lesson, underWay));
  return getLesson(lessonId);
}

async function makePlan(lesson: Lesson, underWay: number): Promise<void> {
  const { id, title } = lesson;
  const source = lessonSourceText(lesson);
  if (source.trim() === '') {
    setLessonPlanStatus(id, 'failed', '这一课没有原文，备不了课');
    return;
  }
  setLessonPlanStatus(id, 'drafting');
  log.info(`[LessonPreparer] 开始备课：lesson ${id}「${title}」（原文 ${source.length} 字）`);
  try {
    const { plan, issues } = await writePlan(lesson, source, underWay);
    const current = getLesson(id);
    // A corrected copy of the book has come meanwhile.
    if (current && lessonSourceText(current) !== source) return makePlan(current, underWay);
    if (plan.steps.length === 0) throw new Error('教案没有步骤');
    const left = issues.filter(({ severity }) => severity === 'blocker').map(({ message }) => message);
    const note = left.length > 0 ? `仍有未修掉的问题：${left.slice(0, MOST_ISSUES_NOTED).join('；')}` : '';
    saveLessonPlan(id, { ...plan, steps: breakCircles(plan.steps) }, note);
    const rest = left.length > 0 ? `、遗留 ${left.length} 条问题（已记进 plan_error）` : '';
    log.info(`[LessonPreparer] lesson ${id} 备课完成：${plan.steps.length} 步${rest}`);
  } catch (error) {
    log.error(`[LessonPreparer] lesson ${id} 备课异常，上课将退回临场讲解:`, error);
    setLessonPlanStatus(id, 'failed', failureMessage(error));
  }
}

interface CheckedPlan {
  plan: LessonPlan;
  issues: PlanIssue[];
}

async function writePlan(lesson: Lesson, source: string, underWay: number): Promise<CheckedPlan> {
  const request: ChatMessage[] = [
    { role: 'system', content: renderLessonPlace(lesson, underWay) },
    { role: 'user', content: `${MARKERS.lessonSource}\n${source}` },
  ];
  const first = await askForPlan(request);
  if (!hasBlockers(first.issues)) return first;
  log.info(`[LessonPreparer] lesson ${lesson.id} 教案有硬伤，退回重写一次：${first.issues.length} 条`);
  const revision = `${MARKERS.planRevision}上一版教案被系统查出这些问题，逐条改掉：\n${formatPlanIssues(first.issues)}`;
  try {
    const second = await askForPlan([
      ...request,
      { role: 'assistant', content: JSON.stringify(first.plan) },
      { role: 'user', content: revision },
    ]);
    if (second.plan.steps.length > 0) return second;
  } catch (error) {
    log.warn(`[LessonPreparer] lesson ${lesson.id} 重写没成功，沿用第一版教案:`, error);
  }
  // It can be taught from, faults and all.
  return first;
}

async function askForPlan(messages: ChatMessage[]): Promise<CheckedPlan> {
  const emptyMessage = `${TITLE}返回空结果`;
  const { reply } = await askModel({ title: TITLE, spec: lessonPlan, messages, emptyMessage });
  const plan = normalizeLessonPlan(reply);
  return { plan, issues: lintLessonPlan(plan) };
}
