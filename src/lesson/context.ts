/**
 * Everything that the tutor gets to read in a turn, after the rules. What changes from turn to turn comes late, so that the
 * service can reuse the start of the request.
 */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { quotedMessage } from '../ai/prompts/learning/transcript.ts';
import { sentSource } from '../ai/prompts/sentSource.ts';
import { renderLessonPlan } from '../course/plan/render.ts';
import type { EarlierMessage } from '../db/learnerMessages.ts';
import { type KnownCards, writtenCards } from '../maps/knownCards.ts';
import { NO_MORE_MATERIAL } from '../maps/materialReader.ts';
import { type NodeDetails, renderNodeDetails } from '../maps/nodeDetails.ts';
import { renderMapChanges, renderMindmapOverview, renderSnapshotOverview } from '../maps/outline.ts';
import type {
  LearningSession,
  Lesson,
  PlanStep,
  SessionMessage,
  TeachMode,
} from '../shared/records/learning.ts';
import type { OutlineNode } from '../shared/records/mindmap.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { type Attendance, type OverviewPage, renderCourseOverviewPage } from './courseOverview.ts';
import { branchNote, currentStep } from './instructions.ts';
import type { Passages } from './knowledge.ts';
import { earlierCards, lastExchange, learnerMistakes, learnerWords } from './memory.ts';
import type { Mistake } from './mistakes.ts';
import {
  isTutorsTurn,
  lessonOccasion,
  type Occasion,
  onlyGoesOn,
  type QuizAtHand,
  wantsToSkip,
} from './occasion.ts';

export interface TurnInput {
  session: LearningSession;
  lesson: Lesson;
  sourceText: string;
  /** The lesson plan in teaching order; empty without one. */
  steps: readonly PlanStep[];
  /** The step that the turn belongs to, and what of its basis the learner has been taught. */
  stepIndex: number;
  taught: readonly PlanStep[];
  courseLessons: readonly Pick<Lesson, 'id' | 'order_index' | 'title' | 'goal'>[];
  attendance: Attendance;
  /** What the tutor may see of the class so far. */
  history: readonly SessionMessage[];
  /** What the learner has said and answered in other lessons of the course. */
  otherLessons: readonly EarlierMessage[];
  /** What he has got wrong in the course, and not set right. */
  mistakes: readonly Mistake[];
  /** The learner's own words. */
  answer: string;
  /** Classmates' questions that the learner asks with them. */
  classmateQuestions: readonly string[];
  teachMode: TeachMode;
  quiz: QuizAtHand | null;
  /** The map when the turn began. */
  mindmapNodes: readonly OutlineNode[];
  fetched: FetchedMaterial;
}

/** What the tutor has sent for in this turn. */
export interface FetchedMaterial {
  overview: OverviewPage;
  nodeDetails: NodeDetails;
  passages: Passages;
}

/** With `isLast` he will get no more than this. */
export function buildContextSegments(input: TurnInput, isLast = false): ChatMessage[] {
  const { lesson, steps, stepIndex } = input;
  const said = segmentTranscript(input);
  const earlier = input.history.filter(({ step }) => step !== undefined && step !== stepIndex);
  const occasion = turnOccasion(input);
  const snapshot = currentSnapshot(said, input.mindmapNodes);
  const isFirstCard =
    stepIndex === 0 && !!lesson.lesson_plan?.diagram && !said.some(({ nodeChanges }) => nodeChanges);
  const state = { current_step: currentStep(steps, stepIndex, occasion, isFirstCard) };
  // Those on this step stand in its conversation.
  const asked = new Set(said.flatMap(({ quiz }) => quiz?.questions.map(({ card_id }) => card_id) ?? []));
  const mistakes = input.mistakes.filter(({ cardId }) => cardId === null || !asked.has(cardId));
  const hasErred = mistakes.some(({ isHere }) => isHere);
  const quizzed = [...input.otherLessons.map(({ message }) => message), ...earlier];
  const system = [
    renderCourseOverviewPage(input.courseLessons, input.attendance, input.fetched.overview),
    `${MARKERS.lessonPlan}（「${lesson.title}」）\n${renderLessonPlan(lesson.lesson_plan)}`,
    `${MARKERS.lessonSource}\n${shownSource(input.sourceText)}`,
    learnerWords(earlier, input.otherLessons),
    learnerMistakes(mistakes, quizzed),
    branchNote(steps, stepIndex, input.taught, hasErred),
    `${MARKERS.sessionState}\n${JSON.stringify(state, null, 1)}`,
    snapshot ? renderSnapshotOverview(snapshot) : renderMindmapOverview(input.mindmapNodes),
    earlierCards(input.session, said),
    said.filter(isTutorsTurn).length < 2 && lastExchange(earlier),
  ];
  const user = [referenceMaterial(input, isLast), learnerBlock(input, occasion)];
  return [
    ...system.flatMap((content): ChatMessage[] => (content ? [{ role: 'system', content }] : [])),
    ...said.map((message) => transcriptMessage(message, snapshot !== null)),
    ...user.filter(Boolean).map((content): ChatMessage => ({ role: 'user', content })),
  ];
}

export function turnOccasion(input: Omit<TurnInput, 'fetched'>): Occasion {
  const { quiz, stepIndex, steps } = input;
  if (quiz) return quiz.occasion;
  const isOpened = wantsToSkip(input.answer);
  return lessonOccasion(segmentTranscript(input), stepIndex, steps.length, asksSomething(input), isOpened);
}

/** Whether there is something to answer before the class goes on. */
export function asksSomething({
  answer,
  classmateQuestions,
}: Pick<TurnInput, 'answer' | 'classmateQuestions'>) {
  return classmateQuestions.length > 0 || !onlyGoesOn(answer);
}

/** The cards whose text the tutor has before him. */
export function knownCards(input: TurnInput): KnownCards {
  return new Map([...writtenCards(segmentTranscript(input)), ...input.fetched.nodeDetails]);
}

function shownSource(sourceText: string): string {
  const sent = sentSource(sourceText);
  if (sent.length === sourceText.length) return sent;
  return `${sent}\n\n（原文共 ${sourceText.length} 字，这里只放了前 ${sent.length} 字。要讲后面的部分，用 search_kb 检索取来。）`;
}

/** A class is cut along the steps of its plan: each step sees only what was said for it. The quiz at hand comes last. */
function segmentTranscript({
  history,
  answer,
  stepIndex,
  quiz,
}: Pick<TurnInput, 'history' | 'answer' | 'stepIndex' | 'quiz'>): SessionMessage[] {
  const last = history.at(-1);
  const repeatsAnswer = last?.role === 'user' && last.content === answer;
  const earlier = repeatsAnswer ? history.slice(0, -1) : history;
  const said = earlier.filter(({ step }) => step === undefined || step === stepIndex);
  return quiz ? [...said.filter((message) => !isSameQuiz(message, quiz.paper)), quiz.paper] : said;
}

const isSameQuiz = (one: SessionMessage, other: SessionMessage) =>
  one.quiz !== undefined && one.quiz.questions[0]?.card_id === other.quiz?.questions[0]?.card_id;

/**
 * The map as it was when the step began, which together with the tutor's changes since tells how it is now. Null when
 * others have added, renamed or removed cards meanwhile, or taken his changes back: he would play cards that are gone.
 */
function currentSnapshot(said: readonly SessionMessage[], nodes: readonly OutlineNode[]): string | null {
  const snapshot = said.map(({ mindmapSnapshot }) => mindmapSnapshot?.trim()).find(Boolean);
  if (!snapshot) return null;
  const changes = said.flatMap(({ nodeChanges }) => nodeChanges?.changes ?? []);
  const told = new Map([
    ...Array.from(snapshot.matchAll(/^\s*- #(\d+) (.*)/gm), ([, id, title]) => [Number(id), title!] as const),
    ...changes.map(({ nodeId, title }) => [nodeId, title] as const),
  ]);
  const isTold = ({ id, title }: OutlineNode) => told.get(id) === title.trim();
  return told.size === nodes.length && nodes.every(isTold) ? snapshot : null;
}

function transcriptMessage(message: SessionMessage, withChanges: boolean): ChatMessage {
  const isTutor = message.role === 'assistant' && message.action !== 'quiz';
  const changes = isTutor && withChanges ? renderMapChanges(message.nodeChanges?.changes ?? []) : '';
  const content = [quotedMessage(message), changes].filter(Boolean).join('\n\n');
  return { role: isTutor ? 'assistant' : 'user', content };
}

/** The cards that are on the map though the words that brought them were taken back. */
export function takenBackCards({ taken_back }: Pick<LearningSession, 'taken_back'>): number[] {
  const changes = taken_back.flatMap(({ nodeChanges }) => nodeChanges?.changes ?? []);
  return changes.flatMap(({ type, nodeId }) => (type === 'create' ? nodeId : []));
}

function referenceMaterial({ session, fetched }: TurnInput, isLast: boolean): string {
  const { nodeDetails, passages } = fetched;
  const left = takenBackCards(session).filter((id) => nodeDetails.has(id));
  const parts = [
    nodeDetails.size > 0 &&
      `${MARKERS.nodeDetails}（卡片的画布摘要、正文和讲稿，用来核对；导图那棵树里只有标题和 id）\n${renderNodeDetails(nodeDetails)}`,
    left.length > 0 &&
      `学习者撤回了你讲 ${left.map((id) => `#${id}`).join('、')} 的那几句，卡片还留在图上。要再讲同样的内容，就重放它；要换个讲法，就改写它。都不另建一张。`,
    passages.text &&
      `${MARKERS.knowledgePassages}（你这一回合用 search_kb 取来的片段，已编号；与本课原文冲突时以原文为准，引用时说出出处）\n${passages.text}`,
    isLast && NO_MORE_MATERIAL,
  ].filter(Boolean);
  if (parts.length === 0) return '';
  return ['（这一段是系统随这一问递上来的参考材料，不是学习者说的话，也不计入他说过什么。）', ...parts].join(
    '\n\n',
  );
}

/** What he can be led to find out himself: not an announcement, nor what is told once more. */
const GUIDED: readonly Occasion[] = ['teach', 'questionFirst', 'openQuiz'];

function learnerBlock({ answer, classmateQuestions, teachMode }: TurnInput, occasion: Occasion): string {
  return [
    classmateBlock(classmateQuestions, answer.trim() !== ''),
    answer.trim() && `${MARKERS.latestAnswer}\n${answer}`,
    teachMode === 'guide' &&
      GUIDED.includes(occasion) &&
      `${MARKERS.teachMode}\n学习者选了「引导我自己想」。这一回合按铁律 5 引导，不直接讲解，对同学的提问也一样：挑出最值得解决的那一个问题，其他问题留到后面。action 是 ask_reasoning；他在回答你的引导，就用 give_hint 接着引导，或用 explain 给出结论。他说没听懂、问一个词的意思，或者没有回答你的问题就要继续，就用 explain 直接讲清楚。`,
    occasion === 'quizReview' &&
      `${MARKERS.turnTask}\n这一回合讲评最近一次${MARKERS.quiz}，按 current_step 里的 instruction 来做。`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

function classmateBlock(questions: readonly string[], hasSpoken: boolean): string {
  if (questions.length === 0) return '';
  const learner = hasSpoken
    ? `学习者自己也说了话，见${MARKERS.latestAnswer}`
    : '学习者自己这一回合没有说话，所以答完就停，不往下讲';
  const note = `旁边的同学当场问出口的话；${learner}。每一条都要回应，先按铁律 13 在教案里找到它的位置，该现在讲的逐条用陈述句讲清楚。correctness 只判断学习者自己的话。`;
  const list =
    questions.length === 1
      ? questions[0]
      : questions.map((question, index) => `${index + 1}. ${question}`).join('\n');
  return `${MARKERS.classmateQuestions}\n（${note}）\n${list}`;
}
