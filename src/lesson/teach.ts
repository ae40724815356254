/** A turn of a class from the learner's words to what it leaves on the map and in the conversation. */
import { lessonSourceText } from '../course/lessonSource.ts';
import { orderedPlanSteps } from '../course/plan/order.ts';
import { listLessonHeads } from '../db/course/lessons.ts';
import { mainSegment } from '../db/course/segments.ts';
import { listEarlierMessages } from '../db/learnerMessages.ts';
import { listOutline } from '../db/maps/mindmaps.ts';
import { getSession, updateSession } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import type { KnownCards } from '../maps/knownCards.ts';
import { applyNodeChangesWithUndo } from '../maps/nodeChanges.ts';
import type { NodeProposal } from '../maps/nodeProposals.ts';
import { slideSpeechText } from '../shared/deckText.ts';
import { renderMathAsText } from '../shared/mathText.ts';
import {
  type LearningSession,
  type Lesson,
  LOST_LESSON,
  type NodeChange,
  type PlanStep,
  type SessionMessage,
  type TeachMode,
  type TurnResult,
} from '../shared/records/learning.ts';
import { asksSomething, knownCards, type TurnInput } from './context.ts';
import { readAttendance } from './courseOverview.ts';
import { storeTurn } from './messages.ts';
import { listMistakes } from './mistakes.ts';
import { quizAtHand, skipsAhead } from './occasion.ts';
import { composeMessage } from './playScript.ts';
import { doneSteps, nextReadyStep, taughtDependencies } from './progress.ts';
import { requireSession } from './sessions.ts';
import type { TeachingTurn } from './teachingTurn.ts';
import { runTurn } from './turn.ts';

export interface LearnerWords {
  answer: string;
  /** The turn of a page that waits for the answer. */
  turnId?: string;
  /** The conversation as the learner sees it; the stored one when absent. */
  history?: readonly SessionMessage[] | null;
  /** Classmates' questions that he asks aloud, and where they stand in the conversation. */
  classmateQuestions?: readonly string[];
  classmateIndices?: readonly number[];
  teachMode?: TeachMode;
  /** The call that has made up the words, when an AI speaks in the learner's place. */
  logId?: number | null;
}

/** A question that was put to the tutor, with his answer. Nothing is written yet. */
export interface Answered extends TurnInput {
  words: LearnerWords;
  turn: TeachingTurn;
}

/** Without a step the turn belongs to the current one, or to that of the quiz that the words are about. */
export async function askTutor(
  session: LearningSession,
  lesson: Lesson,
  words: LearnerWords,
  askedStep?: number,
): Promise<Answered> {
  const { messages, current_step_index } = session;
  const steps = orderedPlanSteps(lesson.lesson_plan);
  const done = doneSteps(messages, current_step_index);
  const said = {
    answer: words.answer,
    classmateQuestions: (words.classmateQuestions ?? []).filter((question) => question.trim()),
  };
  const atHand = quizAtHand(messages, asksSomething(said) && !skipsAhead(words.answer));
  const isQuizAsked =
    askedStep === undefined ? atHand?.paper.step !== LOST_LESSON : atHand?.paper.step === askedStep;
  const quiz = isQuizAsked ? atHand : null;
  const stepIndex = askedStep ?? quiz?.paper.step ?? current_step_index;
  const input = {
    session,
    lesson,
    sourceText: lessonSourceText(lesson),
    steps,
    stepIndex,
    taught: taughtDependencies(steps, stepIndex, done),
    courseLessons: listLessonHeads(session.course_id),
    attendance: readAttendance(lesson),
    history: saidAloud(words.history ?? messages, words.classmateIndices),
    otherLessons: listEarlierMessages(session),
    mistakes: listMistakes(session.course_id, lesson.id),
    ...said,
    teachMode: words.teachMode ?? 'explain',
    quiz,
    mindmapNodes: session.mindmap_id === null ? [] : listOutline(session.mindmap_id),
  };
  return { ...input, words, ...(await runTurn(input)) };
}

/** Classmates' questions that nobody has asked yet stay out, and those of this turn come by themselves. */
function saidAloud(messages: readonly SessionMessage[], askedNow: readonly number[] = []): SessionMessage[] {
  return messages.filter(
    ({ role, asked, step }, index) =>
      step !== LOST_LESSON && (role !== 'buddy' || (asked && !askedNow.includes(index))),
  );
}

/** What is made of an answer. */
export interface Decision {
  /** The words beside the cards, by what has come of the proposals. */
  reply: (changes: readonly NodeChange[]) => string;
  proposals: readonly NodeProposal[];
  /** What the proposals rest on, when not the tutor has made them. */
  known?: KnownCards;
  /** The step to which the turn belongs; none once the class is over. */
  step?: number;
  /** The learner's words were judged, so that the class may go on to another step. */
  isJudged: boolean;
  /** What is behind him now: the step of the turn, and later ones that he knows already. */
  finished: readonly number[];
}

/** Puts the tutor's changes onto the map and both sides' words into the conversation, or neither. */
export function keepTurn(answered: Answered, decision: Decision): TurnResult {
  return storeTogether(() => writeTurn(answered, decision));
}

function writeTurn(answered: Answered, decision: Decision): TurnResult {
  const { session, words, turn, lesson, steps, mindmapNodes } = answered;
  const { step, finished, proposals, known = knownCards(answered) } = decision;
  const { id, mindmap_id } = session;
  const applied = applyNodeChangesWithUndo(mindmap_id, proposals, known);
  const { changes } = applied;
  const proposed = { ...turn, nodeProposals: proposals };
  const isAnswer = answered.quiz !== null || asksSomething(answered);
  const compose = (reply: string) =>
    composeMessage(mindmap_id, proposed, renderMathAsText(reply).trim(), changes, isAnswer);
  const said = compose(decision.reply(changes));
  // On a map that is gone the cards can't be played: their words are still the lesson.
  const spoken = said.content ? said : compose(lectureOf(proposals));
  if (!spoken.content && changes.length === 0) throw new Error('教学回合返回空结果');

  if (decision.isJudged) advance(id, steps, finished);
  const shown = getSession(id) ?? session;
  const { mindmapSnapshot, ...reply } = storeTurn(id, {
    learner: words,
    tutor: { role: 'assistant', ...spoken, action: turn.action, llmLogId: turn.logId },
    applied,
    mindmapNodes,
    step,
    finished,
  });
  return {
    reply,
    session: shown,
    lesson,
    segment: mainSegment(lesson),
    appliedNodeChanges: changes,
    ...(reply.nodeChanges && { undoMarkerId: reply.nodeChanges.markerId }),
  };
}

const lectureOf = (proposals: readonly NodeProposal[]) =>
  proposals.flatMap(({ slides = [] }) => slides.map(slideSpeechText)).join('\n\n');

/** Goes to the first step that is not done, also when none was finished: another turn may have come in between. */
function advance(sessionId: number, steps: readonly PlanStep[], finished: readonly number[]): void {
  const { messages, current_step_index } = requireSession(sessionId);
  const done = new Set([...doneSteps(messages, current_step_index), ...finished]);
  updateSession(sessionId, { current_step_index: nextReadyStep(steps, done) });
}
