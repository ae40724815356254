/** The questions that close a turn: on the step that it has finished, or else on the cards that it has made. */
import { generateForNodes, generateForStep } from '../cards/generate.ts';
import type { GeneratedCard } from '../cards/validateCards.ts';
import { getNode, listOutline } from '../db/maps/mindmaps.ts';
import { appendMessages, getSession } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { type NodeMaterial, nodeMaterial } from '../maps/nodeMaterial.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { renderQuizTranscript } from '../shared/quiz.ts';
import type {
  LearningSession,
  Lesson,
  NodeChange,
  PlanStep,
  SessionMessage,
} from '../shared/records/learning.ts';
import type { OutlineNode } from '../shared/records/mindmap.ts';
import { titleKey } from '../shared/titleKey.ts';
import { askedBefore, insertClassCards } from './classCards.ts';

const MOST_STEP_NODES = 20;
const MOST_FORGOTTEN_NODES = 10;

type Node = Pick<OutlineNode, 'id' | 'title'>;

interface TaughtTurn {
  session: LearningSession;
  lesson: Lesson;
  /** What the learner has heard in this turn. */
  taught: string;
  changes: readonly NodeChange[];
  stepIndex: number;
  /** The step that is done now. */
  finished: PlanStep | null;
}

/** Adds a quiz to the class. When there is nothing to ask, or no question could be made, the class goes on without. */
export async function addQuiz(turn: TaughtTurn): Promise<SessionMessage | undefined> {
  const { session, lesson, finished, stepIndex } = turn;
  try {
    const cards = finished ? await askAboutStep(turn, finished) : await askAboutNewNodes(turn);
    if (cards.length === 0) return;
    return storeTogether(() => {
      // The learner may have taken the turn back meanwhile.
      if (!getSession(session.id)?.messages.some(({ content }) => content === turn.taught)) return;
      const questions = insertClassCards(session, lesson, cards);
      const quiz: SessionMessage = {
        role: 'assistant',
        action: 'quiz',
        content: renderQuizTranscript(questions),
        quiz: { questions },
        step: stepIndex,
      };
      appendMessages(session.id, [quiz]);
      return quiz;
    });
  } catch (error) {
    log.warn(`[LearningController] 随堂测验出题失败，这一回合不出题：${errorMessage(error)}`);
  }
}

async function askAboutStep(
  { session, lesson, changes, stepIndex }: TaughtTurn,
  step: PlanStep,
): Promise<GeneratedCard[]> {
  const nodes = stepNodes(session, changes, step, stepIndex);
  const existingCards = askedBefore(session.course_id, nodes);
  const cards = await generateForStep({
    lessonTitle: lesson.title,
    step,
    taught: taughtInStep(session.id, stepIndex),
    nodes: [...nodes, ...forgottenNodes(existingCards, nodes)],
    mustCoverNodes: askable(created(changes)).map(({ id, title }) => ({ id, title })),
    existingCards,
  });
  log.info(`[LearningController] 第 ${step.n} 步「${step.name}」讲完，随堂测验出了 ${cards.length} 道题`);
  return cards;
}

async function askAboutNewNodes({ session, lesson, taught, changes }: TaughtTurn): Promise<GeneratedCard[]> {
  const nodes = askable(created(changes));
  if (nodes.length === 0) return [];
  const existingCards = askedBefore(session.course_id, nodes);
  const cards = await generateForNodes({ lessonTitle: lesson.title, taught, nodes, existingCards });
  log.info(`[LearningController] 这一回合新建 ${nodes.length} 个知识点，随堂测验出了 ${cards.length} 道题`);
  return cards;
}

/** A step may rest on what he got wrong before: to be asked again, that needs its card. */
function forgottenNodes(cards: ReturnType<typeof askedBefore>, known: readonly Node[]): Node[] {
  const forgotten = new Set(cards.flatMap((card) => (card.isAnsweredWrong && card.node_id) || []));
  for (const { id } of known) forgotten.delete(id);
  return [...forgotten]
    .slice(-MOST_FORGOTTEN_NODES)
    .flatMap((id) => getNode(id) ?? [])
    .map(({ id, title }) => ({ id, title }));
}

function created(changes: readonly NodeChange[]): Node[] {
  return changes.flatMap(({ type, nodeId: id, title }) => (type === 'create' ? { id, title } : []));
}

/**
 * Leaves out cards that say nothing, and those that the learner wants no questions about. A heading with a single line of
 * its own is asked about only when nothing below it can be.
 */
function askable(nodes: readonly Node[]): NodeMaterial[] {
  const materials = nodes
    .flatMap(({ id }) => getNode(id) ?? [])
    .filter((node) => !node.no_cards)
    .map(nodeMaterial);
  const taught = materials.filter(({ text }) => text.trim());
  return taught.length > 0 ? taught : materials.filter(({ content }) => content.trim());
}

/** A step takes several turns, and its questions are about all of them. */
function taughtInStep(sessionId: number, stepIndex: number): string {
  const isTaught = ({ role, action, step }: SessionMessage) =>
    role === 'assistant' && step === stepIndex && action !== 'quiz' && action !== 'preview_segment';
  const messages = getSession(sessionId)?.messages ?? [];
  return messages
    .filter(isTaught)
    .map(({ content }) => content)
    .join('\n\n');
}

/** The cards that questions on a step can belong to: those of the turn, then those of the step and others named like its terms. */
function stepNodes(
  { id: sessionId, mindmap_id }: LearningSession,
  changes: readonly NodeChange[],
  { name, new_terms }: PlanStep,
  stepIndex: number,
): Node[] {
  const said = getSession(sessionId)?.messages.filter(({ step }) => step === stepIndex) ?? [];
  const ofStep = new Set(
    said.flatMap(({ nodeChanges }) => nodeChanges?.changes.map(({ nodeId }) => nodeId) ?? []),
  );
  const terms = [...new_terms, name].map(titleKey).filter(Boolean);
  const isNamedLikeATerm = ({ title }: OutlineNode) => {
    const key = titleKey(title);
    return key !== '' && terms.some((term) => key.includes(term) || term.includes(key));
  };
  const changed = changes.map(({ nodeId: id, title }) => ({ id, title }));
  const outline = mindmap_id === null ? [] : listOutline(mindmap_id);
  const related = outline.filter((node) => ofStep.has(node.id) || isNamedLikeATerm(node));
  const titles = new Map<number, string>();
  for (const { id, title } of [...changed, ...related]) if (!titles.has(id)) titles.set(id, title);
  return [...titles].slice(0, MOST_STEP_NODES).map(([id, title]) => ({ id, title }));
}
