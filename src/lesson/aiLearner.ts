/**
 * An AI attends lessons in the learner's place, one step of the plan after the other, each until the tutor has finished it.
 * As soon as the learner does anything in the class, or in another one on the same map, the AI gives him the seat back.
 */
import { getDefaultProvider } from '../ai/providers.ts';
import { orderedPlanSteps } from '../course/plan/order.ts';
import { getOrCreateCourse } from '../db/course/courses.ts';
import { getLesson } from '../db/course/lessons.ts';
import { getSession } from '../db/sessions.ts';
import type { LearningChannels } from '../shared/api/learning.ts';
import { log } from '../shared/log.ts';
import type { LearningSession, PlanStep, PreclassBranch, PreclassJob } from '../shared/records/learning.ts';
import { sendMessage, startSession } from './controller.ts';
import { answerQuiz } from './paper.ts';
import { doneSteps, isStepDone, readySteps } from './progress.ts';
import { createSession } from './sessions.ts';
import { askSimulatedLearner, buildClassroomRecord } from './simulatedLearner.ts';

type Request = Parameters<LearningChannels['learning:startPreclass']>[0];

const SESSION_GONE = '这条会话不在了';
/** Nobody watches, and each turn is paid for: some tutors never call a step finished. */
const MOST_TURNS = 30;

/** By session. A class that has ended stays listed until the AI attends it again. */
const jobs = new Map<number, PreclassJob>();
/** Classes are opened one after the other; what follows runs side by side. */
let opening: Promise<void> = Promise.resolve();

const isUnderWay = ({ state }: PreclassJob) => state === 'queued' || state === 'running';

export function listPreclass(): PreclassJob[] {
  return structuredClone([...jobs.values()]);
}

export function startPreclass({
  kb_id,
  course_name,
  mindmap_id,
  lesson_id,
  session_id,
}: Request): PreclassJob {
  getDefaultProvider();
  const session = session_id
    ? requireActiveSession(session_id)
    : createSession(getOrCreateCourse(kb_id, course_name).id, mindmap_id, lesson_id);
  const underWay = jobs.get(session.id);
  if (underWay && isUnderWay(underWay)) return structuredClone(underWay);

  const job: PreclassJob = {
    session_id: session.id,
    lesson_id: session.current_lesson_id,
    course_id: session.course_id,
    mindmap_id: session.mindmap_id,
    title: '',
    state: 'queued',
    steps_total: 0,
    branches: [],
    message: null,
  };
  planOf(job, session);
  jobs.set(session.id, job);
  log.info(`[Preclass] 排上一节替身课：会话 ${session.id}「${job.title}」，${job.steps_total} 段`);
  opening = opening.then(() => openClass(job));
  return structuredClone(job);
}

function requireActiveSession(id: number): LearningSession {
  const session = getSession(id);
  if (!session) throw new Error(SESSION_GONE);
  if (session.status !== 'active') throw new Error('这条会话已经下课，替身上不回去');
  return session;
}

/** Without a step the whole class is stopped. What is under way at the moment still lands in it. */
export function stopPreclass(sessionId: number, step?: number, message?: string): void {
  const job = jobs.get(sessionId);
  if (!job) return;
  if (job.state === 'queued' || step === undefined) {
    end(job, 'stopped', message ?? (step === undefined ? '你叫停了这节课' : null));
    return;
  }
  const branch = job.branches.find((each) => each.step === step && each.state === 'running');
  if (branch) close(branch, 'stopped', message ?? '这一段你叫停了');
}

/** The learner himself takes part: in a step, or in the class as a whole. */
export function yieldToHuman(sessionId: number, step?: number): void {
  const mindmapId = getSession(sessionId)?.mindmap_id ?? null;
  const message = step === undefined ? '你自己在上课，替身让开' : '你自己在上这一段，替身让开';
  for (const job of jobs.values()) {
    const sharesMap = mindmapId !== null && job.mindmap_id === mindmapId;
    if (isUnderWay(job) && (job.session_id === sessionId || sharesMap)) {
      stopPreclass(job.session_id, step, message);
    }
  }
}

async function openClass(job: PreclassJob): Promise<void> {
  if (job.state !== 'queued') return;
  try {
    const session = getSession(job.session_id);
    if (!session) return end(job, 'failed', SESSION_GONE);
    job.state = 'running';
    await startSession(job.session_id, { resume: session.messages.length > 0 });
    void attend(job);
  } catch (error) {
    log.error('[Preclass] 替身课异常:', error);
    end(
      job,
      'failed',
      '这节课没上完：开场那一句没讲出来。点「上课」自己上，或在这条会话上点「AI替身上课」让替身再上一次',
    );
  }
}

async function attend(job: PreclassJob): Promise<void> {
  for (let branch = nextBranch(job); branch; branch = nextBranch(job)) {
    job.branches.push(branch);
    await attendStep(job, branch);
  }
}

/** The first step that can be taught now and that the AI has not tried yet. Without one the class is over for it. */
function nextBranch(job: PreclassJob): PreclassBranch | null {
  if (job.state !== 'running') return null;
  const session = getSession(job.session_id);
  if (session?.status !== 'active') {
    end(job, session ? 'done' : 'failed', session ? null : SESSION_GONE);
    return null;
  }
  const steps = planOf(job, session);
  const done = doneSteps(session.messages, session.current_step_index);
  const tried = job.branches.map(({ step }) => step);
  const step = readySteps(steps, done).find((each) => !tried.includes(each));
  if (step !== undefined) {
    const name = steps[step]!.name || `第 ${step + 1} 段`;
    return { step, name, state: 'running', turns: 0, message: null };
  }
  if (steps.length === 0) {
    end(job, 'failed', '这节课的教案没备出来，替身没有可照着讲的课；你点「上课」，老师会先把它备好');
  } else if (steps.every((_, index) => done.has(index))) end(job, 'done', null);
  else {
    end(
      job,
      'stopped',
      '能替身的几段都上完了；点「上课」自己接着上，或在这条会话上点「AI替身上课」让它把剩下的段上完',
    );
  }
  return null;
}

async function attendStep(job: PreclassJob, branch: PreclassBranch): Promise<void> {
  const isHalted = () => job.state !== 'running' || branch.state !== 'running';
  const { session_id: id } = job;
  const { step } = branch;
  try {
    while (!isHalted()) {
      const session = getSession(id);
      if (session?.status !== 'active') {
        return close(branch, session ? 'done' : 'failed', session ? null : SESSION_GONE);
      }
      const record = buildClassroomRecord(session.messages, step);
      const { say, picks, logId } = await askSimulatedLearner(record);
      if (isHalted()) return;
      const words = { answer: say, logId };
      if (record.paper) await answerQuiz(id, record.paper.messageIndex, picks, words, false);
      else await sendMessage(id, words, { stepIndex: step, isAttended: false });
      branch.turns++;
      const messages = getSession(id)?.messages ?? [];
      if (!isHalted() && isStepDone(messages, step) && !buildClassroomRecord(messages, step).paper) {
        close(branch, 'done', null);
      } else if (!isHalted() && branch.turns >= MOST_TURNS) {
        close(
          branch,
          'stopped',
          `这一段上了 ${MOST_TURNS} 回合，老师还没有讲完，替身先停下。点「上课」自己接着上。`,
        );
      }
    }
  } catch (error) {
    log.error(`[Preclass] 这一段课上出了异常：会话 ${id}「${branch.name}」`, error);
    if (!isHalted()) {
      close(
        branch,
        'failed',
        '这一段没上完：这一回合老师没讲出来。点「上课」自己接着上，或在这条会话上点「AI替身上课」让它接着上。',
      );
    }
  }
}

/** The lesson of the class may have got its plan, or another title, since the job was made. */
function planOf(job: PreclassJob, { current_lesson_id }: LearningSession): PlanStep[] {
  const lesson = current_lesson_id === null ? null : getLesson(current_lesson_id);
  const steps = orderedPlanSteps(lesson?.lesson_plan ?? null);
  job.steps_total = steps.length;
  if (lesson) Object.assign(job, { lesson_id: lesson.id, title: lesson.title });
  return steps;
}

function close(branch: PreclassBranch, state: PreclassBranch['state'], message: string | null): void {
  Object.assign(branch, { state, message });
  log.info(`[Preclass]「${branch.name}」${state}（${branch.turns} 回合）${message ? `：${message}` : ''}`);
}

function end(job: PreclassJob, state: 'done' | 'stopped' | 'failed', message: string | null): void {
  if (!isUnderWay(job)) return;
  Object.assign(job, { state, message });
  for (const branch of job.branches.filter((each) => each.state === 'running')) {
    close(branch, state === 'failed' ? 'failed' : 'stopped', branch.message);
  }
  log.info(`[Preclass] 会话 ${job.session_id}「${job.title}」${state}${message ? `：${message}` : ''}`);
}
