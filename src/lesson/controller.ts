/** Runs a class: opens a lesson, takes the learner's words to the tutor, and ends it. */
import { getDefaultProvider } from '../ai/providers.ts';
import { joinWork } from '../base/joinWork.ts';
import { isPrepared, prepare } from '../course/preparer.ts';
import { getLesson } from '../db/course/lessons.ts';
import { mainSegment } from '../db/course/segments.ts';
import { closeSession, findOpenSession } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { markLessonDone, noteAttendance } from '../practice/goals/attendance.ts';
import { log } from '../shared/log.ts';
import {
  type LearningSession,
  type Lesson,
  type NodeChange,
  OPENING_WORDS,
  type SessionMessage,
  type TurnResult,
} from '../shared/records/learning.ts';
import { makeSessionCards } from './classCards.ts';
import { turnOccasion } from './context.ts';
import { proposeNodes } from './nodeProposer.ts';
import { isTutorsTurn, onlyGoesOn, skipsAhead, wantsToSkip } from './occasion.ts';
import { planAhead, stopWaiting } from './plansAhead.ts';
import { addQuiz } from './quiz.ts';
import { bindLesson, createSession, reopenClass, requireOpenSession, requireSession } from './sessions.ts';
import { type Answered, askTutor, type Decision, keepTurn, type LearnerWords } from './teach.ts';

interface TurnOptions {
  /** The step of the plan that the learner speaks about; the current one when absent. */
  stepIndex?: number;
  /** False when the learner himself doesn't speak, but an AI in his seat, or nobody yet: that is no attendance. */
  isAttended?: boolean;
}

/** The words with which the host opens a class, and another one from there. */
const NEXT_CLASS_WORDS = '进入新课';
const OPENINGS = [OPENING_WORDS, NEXT_CLASS_WORDS];
/** So many turns a step gets from a tutor who never says how far he is. */
const TURNS_WITHOUT_WORD = 3;

/** Classes whose tutor is about to speak for the first time: whoever leaves meanwhile and comes back hears the same. */
const openings = new Map<number, Promise<TurnResult>>();

/** With `resume` the class goes on where it was left, without a word of the tutor. */
export async function startSession(sessionId: number, { resume = false } = {}): Promise<TurnResult> {
  const session = requireSession(sessionId);
  const lesson = bindLesson(session);
  if (!lesson) return endWithoutLesson(session);
  if (resume) return resumeSession(session, lesson);
  requireOpenSession(sessionId);
  // The tutor may have spoken since the page has looked.
  if (session.messages.length > 0 && !openings.has(sessionId)) return silentResult(session, lesson);
  getDefaultProvider();
  return joinWork(openings, sessionId, () => openLesson(sessionId, lesson, OPENING_WORDS));
}

/** Each lesson has a class of its own: one that is open is gone on with, else a new one begins. */
export async function switchLesson(sessionId: number, lessonId: number): Promise<TurnResult> {
  const session = requireSession(sessionId);
  const lesson = getLesson(lessonId);
  if (lesson?.course_id !== session.course_id) throw new Error('目标课不存在');
  const open = findOpenSession(lessonId);
  if (open) return silentResult(open, lesson);
  getDefaultProvider();
  const { id } = createSession(lesson.course_id, session.mindmap_id, lessonId);
  return openLesson(id, lesson, NEXT_CLASS_WORDS);
}

export async function sendMessage(
  sessionId: number,
  words: LearnerWords,
  { stepIndex, isAttended = true }: TurnOptions = {},
): Promise<TurnResult> {
  let session = requireOpenSession(sessionId);
  let lesson = bindLesson(session);
  if (!lesson) return endWithoutLesson(session);
  if (lesson.id !== session.current_lesson_id) {
    lesson = await prepareOrDoWithout(lesson);
    session = requireOpenSession(sessionId);
  } else if (isAttended && session.attended_at === null && lesson.plan_status === 'failed') {
    // The service may be there again: then only what was said so far goes without a plan.
    void prepareOrDoWithout(lesson);
  }
  const answered = await askTutor(session, lesson, words, stepIndex);
  const decision = await decide(answered);
  const endsClass = answered.turn.action === 'complete_session';
  const { ended, result } = storeTogether(() => {
    if (isAttended) noteAttendance(answered.session);
    return {
      ended: endsClass ? closeClass(sessionId, isAttended) : null,
      result: keepTurn(answered, decision),
    };
  });
  if (ended) void makeSessionCards(ended);
  // Who is in the middle of a quiz gets no other one on top of it.
  const quiz = endsClass || answered.quiz ? undefined : await quizAbout(answered, decision, result);
  stopWaiting(sessionId);
  return quiz ? { ...result, quiz } : result;
}

function quizAbout(
  { lesson, steps, stepIndex, words }: Answered,
  { finished }: Decision,
  { session, reply, appliedNodeChanges }: TurnResult,
): Promise<SessionMessage | undefined> {
  // Who has just said that he knows a step gets no questions about it.
  const isAskedAbout = finished.length === 1 && !wantsToSkip(words.answer);
  return addQuiz({
    session,
    lesson,
    taught: reply!.content,
    changes: appliedNodeChanges,
    stepIndex,
    finished: isAskedAbout ? steps[stepIndex]! : null,
  });
}

export function completeSession(sessionId: number): void {
  stopWaiting(sessionId);
  const ended = closeClass(sessionId, true);
  if (ended) void makeSessionCards(ended);
}

/** Gives the class as it has ended. Null when it had ended already: it stays as it is. */
function closeClass(sessionId: number, isAttended: boolean): LearningSession | null {
  const session = requireSession(sessionId);
  if (isAttended) markLessonDone(session);
  if (session.status === 'completed') return null;
  closeSession(sessionId, isAttended);
  return session;
}

async function decide(answered: Answered): Promise<Decision> {
  const { session, lesson, steps, stepIndex, answer, classmateQuestions, quiz, turn } = answered;
  const { action } = turn;
  // On "跳过" some models only announce what comes next.
  const isLecture = action === 'explain' || (action === 'preview_segment' && onlySkips(answer));
  // A learner who only passes on what others ask has said nothing that could be judged, and a quiz moves no class on.
  const isJudged = isLecture && !quiz && (answer.trim() !== '' || classmateQuestions.length === 0);
  const segment = action === 'propose_node' && turn.nodeProposals.length === 0 ? mainSegment(lesson) : null;
  return {
    reply: (changes) => turn.reply.trim() || defaultReply(action, changes),
    ...(segment ? await proposeNodes(session, segment, answer) : { proposals: turn.nodeProposals }),
    step: action === 'complete_session' ? undefined : stepIndex,
    isJudged,
    finished:
      isJudged && stepIndex < steps.length && isStepTaught(answered)
        ? [stepIndex, ...stepsKnownToo(answered)]
        : [],
  };
}

/** A word that only goes on, such as "跳过", is about the step under way, whatever the tutor makes of it. */
function stepsKnownToo({ steps, stepIndex, answer, turn }: Answered): number[] {
  const next = onlyGoesOn(answer) ? 0 : (turn.nextStep ?? 0) - 1;
  return [...steps.keys()].filter((step) => step > stepIndex && step < next);
}

/** Whoever says more may mean something else, as "我学过英语，物理是零基础". */
const onlySkips = (words: string) => onlyGoesOn(words) && skipsAhead(words);

/** Small models often leave it open: then the learner's own words count. */
function isStepTaught(answered: Answered): boolean {
  const { session, stepIndex, answer, turn } = answered;
  const { isCorrect, stepCompleted } = turn;
  // Who answers a question before the step begins may take the one that has just ended for the current one.
  if (stepCompleted === false || turnOccasion(answered) === 'questionFirst') return false;
  if (onlySkips(answer) || (isCorrect === undefined && skipsAhead(answer))) return true;
  // Nobody has said anything yet when a class opens.
  if (isCorrect !== undefined) return isCorrect && (stepCompleted || !OPENINGS.includes(answer));
  const turns = session.messages.filter((message) => message.step === stepIndex && isTutorsTurn(message));
  return onlyGoesOn(answer) && turns.length + 1 >= TURNS_WITHOUT_WORD;
}

/** What the tutor says when he leaves the words to us. */
function defaultReply(action: string, changes: readonly NodeChange[]): string {
  if (action === 'preview_segment') return '我们开始这一节。';
  if (action === 'complete_session') return '本节课到此结束。';
  if (action !== 'propose_node') return '';
  return changes.length > 0
    ? '我为你整理了几个导图节点建议，已更新到你的思维导图。'
    : '导图现在的样子就合适，这次没有改动。';
}

async function openLesson(sessionId: number, lesson: Lesson, answer: string): Promise<TurnResult> {
  await prepareOrDoWithout(lesson);
  const result = await sendMessage(sessionId, { answer, history: [] }, { isAttended: false });
  void planAhead(sessionId, lesson);
  return result;
}

function resumeSession(session: LearningSession, lesson: Lesson): TurnResult {
  if (session.status !== 'active') reopenClass(session);
  if (!isPrepared(lesson)) void prepareOrDoWithout(lesson).then(() => planAhead(session.id, lesson));
  return silentResult(requireSession(session.id), lesson);
}

function silentResult(session: LearningSession, lesson: Lesson): TurnResult {
  return { reply: null, session, lesson, segment: mainSegment(lesson), appliedNodeChanges: [] };
}

function endWithoutLesson(session: LearningSession): TurnResult {
  closeSession(session.id);
  const content = '这门课还没有课。到知识库打开这门课，点「划课」，划完回来就能上课。';
  return {
    reply: { role: 'assistant', content },
    session,
    lesson: null,
    segment: null,
    appliedNodeChanges: [],
  };
}

/** A lesson can also be taught without a plan. */
async function prepareOrDoWithout(lesson: Lesson): Promise<Lesson> {
  const { id, title } = lesson;
  try {
    const prepared = (await prepare(id)) ?? lesson;
    if (!isPrepared(prepared)) {
      log.warn(
        `[LearningController] lesson ${id}「${title}」备课没成功（${prepared.plan_error}），本回合退回临场讲解`,
      );
    }
    return prepared;
  } catch (error) {
    log.error(`[LearningController] lesson ${id} 备课异常，本回合退回临场讲解:`, error);
    return lesson;
  }
}
