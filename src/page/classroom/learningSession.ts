/** The class on an open map: which lesson is taught, and what is said. It lives as long as the map is open. */
import { batch, createSignal } from 'solid-js';
import { isCutOff } from '../../bridge/line.ts';
import { createQueue } from '../../shared/queue.ts';
import type { LearningSession, Lesson, SessionMessage } from '../../shared/records/learning.ts';
import { preferredAgentId } from '../panel/agents.ts';
import { keepSame } from '../ui/keepSame.ts';
import { latest } from '../ui/latest.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import { openClassOn } from './heldClasses.ts';
import { isReviewOver, isTeacherTurn, lectureOf } from './messages.ts';
import { createTalk } from './talkStore.ts';
import { createTurnUndo } from './turnUndo.ts';

type TaughtLesson = Pick<Lesson, 'id' | 'order_index' | 'title' | 'plan_status'>;

interface LearningState {
  /** Null while no class is held. */
  session: LearningSession | null;
  lesson: TaughtLesson | null;
  /** The course of which a lesson has just ended here. */
  endedCourse?: number;
}

const ASK_AGAIN_MS = 2000;
const LOST = '这节课的记录找不到了';
const NO_CLASS: LearningState = { session: null, lesson: null };

export type LearningController = ReturnType<typeof createLearningSession>;

const controllers = new WeakMap<WorkspaceScope, LearningController>();

/** The one of this map. */
export function useLearningSession(scope: WorkspaceScope): LearningController {
  const controller = controllers.get(scope) ?? createLearningSession(scope);
  controllers.set(scope, controller);
  return controller;
}

async function findLesson({ course_id, current_lesson_id }: LearningSession): Promise<TaughtLesson | null> {
  const lessons = await desktopAPI.learning.listLessons(course_id);
  return lessons.find(({ id }) => id === current_lesson_id) ?? null;
}

function createLearningSession(scope: WorkspaceScope) {
  const { playback } = scope;
  const [learningState, setLearningState] = createSignal(NO_CLASS);
  const { talk, tell, write, untilAnswered, ...said } = createTalk();
  const [opening, setOpening] = createSignal(false);
  /** The line to the host is cut while a class opens. */
  const [away, setAway] = createSignal(false);
  const turnUndo = createTurnUndo(scope);
  /** Every start and every end of a class begins a new one: what was asked before then changes nothing. */
  const visit = latest();

  function resetLearningState(): void {
    visit.end();
    asking = null;
    playback.stop();
    batch(() => {
      setBuddyThinking(false);
      setOpening(false);
      setAway(false);
      setLearningState(NO_CLASS);
      said.leave();
    });
  }

  /** The class is over, and the next one can begin. */
  function leaveEnded(): void {
    const { session } = learningState();
    resetLearningState();
    setLearningState({ ...NO_CLASS, endedCourse: session?.course_id });
  }

  /** Lets the lecture of an answer follow it. */
  function present(reply: SessionMessage): void {
    const { changes, text, source, script } = lectureOf(reply);
    // Whoever goes on is through with the one before, also when there is nothing new to play.
    const goesOn = reply.action === 'preview_segment' || isReviewOver(talk().messages);
    if (goesOn && changes.length === 0) playback.finish();
    playback.request(changes, text, source, null, script);
  }

  // Reading the class

  const inTurn = createQueue();
  let nextReading: Promise<void> | null = null;

  /** Brings the conversation up to date with the host. Whoever asks while it is being read shares the next reading. */
  function readClass(): Promise<void> {
    nextReading ??= inTurn(async () => {
      nextReading = null;
      const id = learningState().session?.id;
      if (id === undefined) return;
      const isCurrent = visit.follow();
      const held = await desktopAPI.learning.getSession(id);
      const lesson = held && (await findLesson(held));
      if (!isCurrent()) return;
      if (!held) {
        resetLearningState();
        return write({ hint: LOST });
      }
      const known = talk().messages.length;
      await show(held, lesson);
      for (const message of held.messages.slice(known)) {
        if (message.nodeChanges) turnUndo.highlight(message);
      }
    }).catch((error) => console.error('Failed to read the class:', error));
    return nextReading;
  }

  async function show(session: LearningSession, lesson: TaughtLesson | null): Promise<void> {
    batch(() => {
      setLearningState((before) => ({
        ...before,
        session,
        lesson: keepSame(before.lesson, lesson ?? before.lesson),
      }));
      tell({ type: 'read', held: session });
    });
    const { id, failure } = session.unanswered ?? {};
    // Words that are back in their box need no keeping.
    if (id && failure != null) await desktopAPI.learning.takeBackTurn(session.id, id);
  }

  // Opening a class

  /** Gives what the tutor says to open the class; null where it only goes on, or where he has spoken unheard. */
  async function begin({ id, messages, status }: LearningSession): Promise<SessionMessage | null> {
    const isCurrent = visit.follow();
    // One in which the tutor has never come to speak is no class to go on with.
    const resume = messages.length > 0;
    try {
      const { lesson, reply } = await desktopAPI.learning.startSession(id, { resume });
      if (!lesson) throw new Error(reply?.content);
      return reply;
    } catch (error) {
      if (!isCutOff(error)) throw error;
    }
    // A phone that is locked cuts the line, and the host goes on: what it makes is waited for, or is there already.
    const held = await readWhenBack(id);
    if (!isCurrent()) return null;
    if (!held) throw new Error(LOST);
    // To go on with a class that was ended on another device would open it again.
    const isOver = status !== 'completed' && held.status === 'completed';
    return isOver ? null : begin(held);
  }

  /** What the tutor has opened the class with, unless it has gone on since on another device. */
  function unheardOpening(): SessionMessage | null {
    const { messages, status } = learningState().session!;
    const [opening, ...since] = messages.filter(isTeacherTurn);
    return (status !== 'completed' && since.length === 0 && opening) || null;
  }

  /** Asks until there is an answer: the line itself can last while a single request breaks. */
  async function readWhenBack(id: number): Promise<LearningSession | null> {
    const isCurrent = visit.follow();
    while (isCurrent()) {
      try {
        const held = await desktopAPI.learning.getSession(id);
        if (isCurrent()) setAway(false);
        return held;
      } catch (error) {
        if (!isCutOff(error)) throw error;
        if (isCurrent()) setAway(true);
        await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
      }
    }
    return null;
  }

  /** Any other class on this map gives way. */
  async function enter(find: () => Promise<LearningSession | null>): Promise<void> {
    resetLearningState();
    const isCurrent = visit.follow();
    setOpening(true);
    try {
      const session = await find();
      if (!session) throw new Error(LOST);
      if (!isCurrent()) return;
      const lesson = await findLesson(session);
      if (!isCurrent()) return;
      playback.setSpeakingAgent(session.agent_id);
      const left = batch(() => {
        setLearningState({ session, lesson });
        return said.enter(session);
      });
      const isNew = session.messages.length === 0;
      const reply = await begin(session);
      if (!isCurrent()) return;
      await readClass();
      if (!isCurrent()) return;
      setOpening(false);
      void turnUndo.restore(session.id, [...talk().messages, ...learningState().session!.taken_back]);
      // The answer may have come while the learner was away.
      const turn = left ?? talk().turn;
      const answer = turn ? await untilAnswered(turn) : (reply ?? (isNew ? unheardOpening() : null));
      if (!isCurrent()) return;
      if (answer) present(answer);
      if (answer || !turn) requestBuddyQuestions();
    } catch (error) {
      if (isCurrent()) resetLearningState();
      throw error;
    }
  }

  function enterByClick(find: () => Promise<LearningSession | null>): Promise<void> {
    const entered = enter(find);
    // While it is still the learner's click: later the browser would keep the tutor silent.
    playback.unlockVoice();
    scope.openLeftPanel('lesson');
    return entered;
  }

  /** Without a lesson the one that comes next is taught. A class on it that nobody has ended goes on. */
  function startLearning(kbId: number, mindmapId: number, lessonId: number | null = null): Promise<void> {
    const { learning } = desktopAPI;
    return enterByClick(async () => {
      const course = await learning.getOrCreateCourse(kbId);
      const [lessons, classes] = await Promise.all([
        learning.listLessons(course.id),
        learning.listSessionHistory(),
      ]);
      const lesson = lessonId ?? lessons.find(({ is_next }) => is_next)?.id ?? null;
      if (lesson === null && lessons.length > 0) {
        throw new Error('这门课的最后一节也上完了。想上哪一节，就点它的「上课」。');
      }
      const open = openClassOn(classes, lesson, mindmapId);
      return open
        ? learning.updateSessionMindmap(open.id, mindmapId)
        : learning.createSession(course.id, mindmapId, lesson, preferredAgentId('learning'));
    });
  }

  // The classmate

  let asking: Promise<void> | null = null;
  const [buddyThinking, setBuddyThinking] = createSignal(false);

  /** Adds what the classmate would ask now, once it has come. */
  function requestBuddyQuestions(): void {
    const { session } = learningState();
    if (!session || asking) return;
    const isCurrent = visit.follow();
    setBuddyThinking(true);
    asking = desktopAPI.learning
      .buddyAsk(session.id)
      .then(readClass, (error) => console.error('Failed to ask study buddy:', error))
      .then(() => {
        if (!isCurrent()) return;
        asking = null;
        setBuddyThinking(false);
      });
  }

  return {
    learningState,
    talk,
    write,
    tell,
    untilAnswered,
    follow: visit.follow,
    present,
    turnUndo,
    opening,
    away,
    loading: () => opening() || talk().turn !== null,

    startLearning,
    /** Wherever the class was held before: what is taught from now on comes onto this map. */
    resumeSession: (sessionId: number, mindmapId: number) =>
      enterByClick(() => desktopAPI.learning.updateSessionMindmap(sessionId, mindmapId)),
    enter,
    resetLearningState,
    leaveEnded,
    readClass,

    buddyThinking,
    requestBuddyQuestions,
    /** Ends when the classmate has nothing more to say. */
    flushBuddyQuestions: async () => void (await asking),
  };
}
