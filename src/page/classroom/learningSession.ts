/** The class on an open map: which lesson is taught, and what is said. It lives as long as the map is open. */
import { batch, createSignal } from 'solid-js';
import type {
  LearningSession,
  Lesson,
  Segment,
  SessionMessage,
  TurnResult,
} from '../../shared/records/learning.ts';
import { preferredAgentId } from '../panel/agents.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import { lectureOf } from './messages.ts';
import { NOTHING_SAID, next, type Talk, type TalkEvent } from './turn.ts';
import { createTurnUndo } from './turnUndo.ts';

type TaughtLesson = Pick<Lesson, 'id' | 'order_index' | 'title' | 'plan_status'>;

interface LearningState {
  /** Null while no class is held. */
  session: LearningSession | null;
  lesson: TaughtLesson | null;
  /** The main source text of the lesson. */
  segment: Segment | null;
}

const NO_CLASS: LearningState = { session: null, lesson: null, segment: null };

export type LearningController = ReturnType<typeof createLearningSession>;

const controllers = new WeakMap<WorkspaceScope, LearningController>();

/** The one of this map. */
export function useLearningSession(scope: WorkspaceScope): LearningController {
  const controller = controllers.get(scope) ?? createLearningSession(scope);
  controllers.set(scope, controller);
  return controller;
}

function createLearningSession(scope: WorkspaceScope) {
  const { playback } = scope;
  const [learningState, setLearningState] = createSignal(NO_CLASS);
  const [talk, setTalk] = createSignal(NOTHING_SAID);
  const [opening, setOpening] = createSignal(false);
  const turnUndo = createTurnUndo(scope);
  /** Every start and every end of a class begins a new one: what was asked before then changes nothing. */
  let visit = 0;

  const tell = (event: TalkEvent) => void setTalk((before) => next(before, event));
  /** Sets what the learner has written and ticked, and what he is told. */
  const write = (part: Partial<Omit<Talk, 'messages' | 'turn'>>) =>
    void setTalk((before) => ({ ...before, ...part }));

  function follow(): () => boolean {
    const own = visit;
    return () => own === visit;
  }

  function resetLearningState(): void {
    visit++;
    asking = null;
    playback.stop();
    batch(() => {
      setBuddyThinking(false);
      setOpening(false);
      setLearningState(NO_CLASS);
      tell({ type: 'left' });
    });
  }

  /** What a turn has brought besides words. */
  function takeIn({ session, reply, lesson, segment }: TurnResult): void {
    setLearningState((before) => ({
      session,
      lesson: lesson ?? before.lesson,
      segment: segment ?? before.segment,
    }));
    if (reply) turnUndo.record(session.id, reply);
  }

  /** Lets the lecture of an answer follow it. */
  function present(reply: SessionMessage): void {
    const { changes, text, source, script } = lectureOf(reply);
    playback.request(changes, text, source, null, script);
  }

  // Opening a class

  /** Any other class on this map gives way. */
  async function enter(find: () => Promise<LearningSession | null>): Promise<void> {
    resetLearningState();
    const isCurrent = follow();
    // While it is still the learner's click: later the browser would keep the tutor silent.
    playback.unlockVoice();
    setOpening(true);
    scope.openLeftPanel('lesson');
    try {
      const session = await find();
      if (!session) throw new Error('这节课的记录找不到了');
      if (!isCurrent()) return;
      const lessons = await desktopAPI.learning.listLessons(session.course_id);
      if (!isCurrent()) return;
      const lesson = lessons.find(({ id }) => id === session.current_lesson_id) ?? null;
      playback.setSpeakingAgent(session.agent_id);
      setLearningState({ session, lesson, segment: null });
      // One in which the tutor has never come to speak is no class to go on with.
      const resume = session.messages.length > 0;
      const result = await desktopAPI.learning.startSession(session.id, { resume });
      if (!result.lesson) throw new Error(result.reply?.content);
      const { messages } = resume ? result.session : (await desktopAPI.learning.getSession(session.id))!;
      if (!isCurrent()) return;
      batch(() => {
        setOpening(false);
        tell({ type: 'read', messages });
        takeIn(result);
      });
      if (result.isThinking) write({ hint: '老师正在回答，答好就出现在这里。' });
      turnUndo.restore(session.id, messages);
      if (result.reply) present(result.reply);
      requestBuddyQuestions();
    } catch (error) {
      if (isCurrent()) resetLearningState();
      throw error;
    }
  }

  /** Without a lesson the class of the course that is under way goes on here, else its first lesson begins. */
  function startLearning(kbId: number, mindmapId: number, lessonId: number | null = null): Promise<void> {
    const { learning } = desktopAPI;
    return enter(async () => {
      const course = await learning.getOrCreateCourse({ kb_id: kbId });
      const classes = lessonId === null ? await learning.listSessionHistory() : [];
      const open = classes.find(({ course_id, status }) => course_id === course.id && status === 'active');
      return open
        ? learning.updateSessionMindmap(open.id, mindmapId)
        : learning.createSession(course.id, mindmapId, lessonId, preferredAgentId('learning'));
    });
  }

  // The classmate

  let asking: Promise<void> | null = null;
  const [buddyThinking, setBuddyThinking] = createSignal(false);

  /** Adds what the classmate would ask now, once it has come. */
  function requestBuddyQuestions(): void {
    const { session } = learningState();
    if (!session || asking) return;
    const isCurrent = follow();
    setBuddyThinking(true);
    asking = desktopAPI.learning
      .buddyAsk(session.id)
      .then(
        (questions) => {
          if (!isCurrent()) return;
          const { messages } = talk();
          // A reload may have brought them already.
          const isNew = ({ content }: SessionMessage) =>
            !messages.some((message) => message.role === 'buddy' && message.content === content);
          tell({ type: 'read', messages: [...messages, ...questions.filter(isNew)] });
        },
        (error) => console.error('Failed to ask study buddy:', error),
      )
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
    follow,
    takeIn,
    present,
    turnUndo,
    opening,
    loading: () => opening() || talk().turn !== null,

    startLearning,
    resumeSession: (sessionId: number) => enter(() => desktopAPI.learning.getSession(sessionId)),
    resetLearningState,

    buddyThinking,
    requestBuddyQuestions,
    /** Ends when the classmate has nothing more to say. */
    flushBuddyQuestions: async () => void (await asking),

    /** Brings the conversation up to date with the host, and gives it. */
    async reloadMessages(): Promise<Talk['messages']> {
      const { session } = learningState();
      const isCurrent = follow();
      try {
        const stored = session && (await desktopAPI.learning.getSession(session.id));
        if (stored && isCurrent()) {
          setLearningState((before) => ({ ...before, session: stored }));
          tell({ type: 'read', messages: stored.messages });
        }
      } catch (error) {
        console.error('Failed to reload session messages:', error);
      }
      return talk().messages;
    },
  };
}
