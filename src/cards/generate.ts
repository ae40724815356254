/** Asks the model for flashcards, in four situations. Nothing is stored here. */
import { askModel } from '../ai/askModel.ts';
import { gapFlashcards, nodeQuiz, sessionEndFlashcards, stepQuiz } from '../ai/prompts/learning/cards.ts';
import { quotedMessage } from '../ai/prompts/learning/transcript.ts';
import { sentSource } from '../ai/prompts/sentSource.ts';
import type { NodeMaterial } from '../maps/nodeMaterial.ts';
import { cutText } from '../shared/cutText.ts';
import { log } from '../shared/log.ts';
import type { Flashcard } from '../shared/records/flashcard.ts';
import type { LessonPlan, PlanStep, SessionMessage } from '../shared/records/learning.ts';
import { type CandidateNode, type GeneratedCard, validateCards } from './validateCards.ts';

const TAUGHT_MAX_CHARS = 40_000;
const NODE_TEXT_MAX_CHARS = 20_000;

type ExistingCard = Pick<Flashcard, 'front' | 'correct_answer' | 'importance'> & {
  /** Its point may be asked once more. */
  isAnsweredWrong?: boolean;
};

/** A quiz on a step of the lesson plan. */
export async function generateForStep(quiz: {
  lessonTitle: string;
  step: PlanStep;
  taught: string;
  nodes: readonly CandidateNode[];
  mustCoverNodes?: readonly CandidateNode[];
  existingCards: readonly ExistingCard[];
}): Promise<GeneratedCard[]> {
  const { lessonTitle, step, taught, nodes, mustCoverNodes = [], existingCards } = quiz;
  const payload = {
    lesson_title: lessonTitle,
    step,
    taught: cutText(taught, TAUGHT_MAX_CHARS),
    nodes,
    must_cover_nodes: mustCoverNodes,
    existing_cards: summarizeExistingCards(existingCards),
  };
  return askForCards(stepQuiz, '随堂测验 · 出题', payload, nodes, {
    tag: 'StepQuiz',
    unbound: '道题没挂到知识点节点（模型交的 node_id 不在候选清单里，标题也未能唯一命中）',
    none: '这批随堂测验题全部校验失败，没有可用题目',
  });
}

/** A quiz on nodes that a turn has just put on the map. */
export async function generateForNodes(quiz: {
  lessonTitle: string;
  taught: string;
  nodes: readonly NodeMaterial[];
  existingCards: readonly ExistingCard[];
}): Promise<GeneratedCard[]> {
  const { lessonTitle, taught, nodes, existingCards } = quiz;
  const payload = {
    lesson_title: lessonTitle,
    taught: cutText(taught, TAUGHT_MAX_CHARS),
    nodes: nodes.map(shortened),
    existing_cards: summarizeExistingCards(existingCards),
  };
  return askForCards(nodeQuiz, '随堂测验 · 按新建节点出题', payload, nodes, {
    tag: 'NodeQuiz',
    unbound: '道题没挂到这一回合新建的节点（模型交的 node_id 不在清单里，标题也未能唯一命中）',
    none: '这批按新建节点出的题全部校验失败，没有可用题目',
  });
}

/** Cards to take home from a class. */
export async function generateForSessionEnd(session: {
  lesson: { title: string; goal: string; plan: LessonPlan | null; sourceText: string } | null;
  messages: readonly SessionMessage[];
  nodes: readonly CandidateNode[];
  existingCards: readonly ExistingCard[];
}): Promise<GeneratedCard[]> {
  const { lesson, messages, nodes, existingCards } = session;
  const payload = {
    lesson: lesson && {
      title: lesson.title,
      goal: lesson.goal,
      plan: lesson.plan,
      source_text: sentSource(lesson.sourceText),
    },
    chat_history: renderTranscriptForCards(messages),
    nodes,
    existing_cards: summarizeExistingCards(existingCards),
  };
  return askForCards(sessionEndFlashcards, '下课 · 出巩固卡', payload, nodes, {
    tag: 'SessionEndCards',
    unbound: '张卡没挂到知识点节点（模型交的 node_id 不在导图节点清单里，标题也未能唯一命中）',
    none: '这批巩固卡全部校验失败，没有可用卡片',
  });
}

/** Cards for exam points of one node that no card asks yet. All belong to that node, whatever the model says. */
export async function generateForGaps(gap: {
  node: NodeMaterial;
  existingCards: readonly ExistingCard[];
  gaps: readonly string[];
}): Promise<GeneratedCard[]> {
  const { node, existingCards, gaps } = gap;
  const payload = { node: shortened(node), existing_cards: summarizeExistingCards(existingCards), gaps };
  const cards = await askForCards(gapFlashcards, '闪卡 · 按缺失考点补卡', payload, [node], {
    tag: 'FlashcardGap',
  });
  return cards.map((card) => ({ ...card, nodeId: node.id }));
}

interface Warnings {
  tag: string;
  unbound?: string;
  none?: string;
}

async function askForCards(
  spec: typeof stepQuiz,
  title: string,
  payload: object,
  nodes: readonly CandidateNode[],
  { tag, unbound: unboundWarning, none }: Warnings,
): Promise<GeneratedCard[]> {
  const { reply } = await askModel({ title, spec, payload, emptyMessage: `${title}返回空结果` });
  const { cards, unbound } = validateCards(reply.flashcards, nodes, tag);
  if (unbound > 0 && unboundWarning) log.warn(`[${tag}] ${unbound}/${cards.length} ${unboundWarning}`);
  if (cards.length === 0 && reply.flashcards.length > 0 && none) log.warn(`[${tag}] ${none}`);
  return cards;
}

const shortened = (node: NodeMaterial) => ({ ...node, text: cutText(node.text, NODE_TEXT_MAX_CHARS) });

/** `skipped`: the learner doesn't want to be asked this again. */
function summarizeExistingCards(cards: readonly ExistingCard[]) {
  return cards.map(({ front, correct_answer, importance, isAnsweredWrong }) => ({
    front,
    correct_answer,
    skipped: importance === 0,
    ...(isAnsweredWrong && { answered_wrong: true }),
  }));
}

/** What was really said in the class; a classmate's question counts once it was asked aloud. */
function renderTranscriptForCards(messages: readonly SessionMessage[]): string {
  return messages
    .filter(({ role, content, asked }) => content.trim() && (role !== 'buddy' || asked))
    .map((message) => quotedMessage({ ...message, content: message.content.trim() }))
    .join('\n\n');
}
