/** Keeps of a model's flashcards those that a learner can answer with one click. */
import type { ReplyOf } from '../ai/modelFields.ts';
import type { FLASHCARD_ITEM_SCHEMA } from '../ai/prompts/learning/cards.ts';
import { normalizeImportance } from '../db/cards/flashcards.ts';
import { resolveNodeRef } from '../maps/nodeRefs.ts';
import { log } from '../shared/log.ts';
import { textOrNumber } from '../shared/looseValues.ts';
import { renderMathAsText } from '../shared/mathText.ts';
import { isQuestionType, QUESTION_TYPES, type QuestionType } from '../shared/questionTypes.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';

const KINDS = Object.keys(QUESTION_TYPES) as QuestionType[];

export type CandidateNode = Pick<MindmapNode, 'id' | 'title'>;
export type ProposedCard = ReplyOf<typeof FLASHCARD_ITEM_SCHEMA>;

export interface GeneratedCard {
  front: string;
  back: string;
  questionType: QuestionType;
  /** Empty for a kind of question whose choices are always the same. */
  options: string[];
  /** One of the options, or of the choices of its kind. */
  correctAnswer: string;
  /** Null when the model named none of the candidates. */
  nodeId: number | null;
  /** 1 to 3. */
  importance: number;
}

/** `unbound` counts the kept cards that belong to no node. */
export function validateCards(
  proposed: readonly ProposedCard[],
  candidates: readonly CandidateNode[],
  tag = 'FlashcardGenerator',
): { cards: GeneratedCard[]; unbound: number } {
  const valid = proposed.flatMap((item) => {
    const card = readCard(item, candidates);
    const fault = faultOf(card);
    if (fault) log.warn(`[${tag}] ${fault}`);
    return fault ? [] : (card as GeneratedCard);
  });
  const cards = valid.filter((card, index) => valid.findIndex((each) => asksTheSame(each, card)) === index);
  return { cards, unbound: cards.filter(({ nodeId }) => nodeId === null).length };
}

const asksTheSame = (one: GeneratedCard, other: GeneratedCard) =>
  one.front === other.front && one.correctAnswer === other.correctAnswer;

type ReadCard = Omit<GeneratedCard, 'questionType'> & { questionType: QuestionType | null };

function readCard(item: ProposedCard, candidates: readonly CandidateNode[]): ReadCard {
  const written = item.options.map(shownText);
  const options = [...new Set(written)].filter(Boolean);
  const correctAnswer = optionMeant(shownText(item.correct_answer), written);
  const questionType = questionTypeOf(item.question_type, options, correctAnswer);
  return {
    front: shownText(item.front),
    back: shownText(item.back),
    questionType,
    options: questionType && QUESTION_TYPES[questionType].choices ? [] : options,
    correctAnswer,
    nodeId: resolveNodeRef(item, candidates),
    // Only the learner decides that something need not be remembered.
    importance: normalizeImportance(Number(item.importance)) || 1,
  };
}

/** Cards are shown letter for letter: a formula must be readable as it stands. */
const shownText = (value: unknown) => renderMathAsText(textOrNumber(value));

/** Small models answer with the letter of an option, which may stand before its text or only follow from its place. */
function optionMeant(answer: string, options: readonly string[]): string {
  const [, letter] = /^[(（]?([a-h])[)）.．、]?$/i.exec(answer) ?? [];
  if (!letter || options.includes(answer)) return answer;
  // Without a sign behind it the letter may begin a formula, such as "a = F/m".
  const labelled = options.find((option) => new RegExp(`^[(（]?${letter}[)）.．、:：]`, 'i').test(option));
  return labelled ?? (options['ABCDEFGH'.indexOf(letter.toUpperCase())] || answer);
}

function questionTypeOf(named: unknown, options: string[], correctAnswer: string): QuestionType | null {
  if (isQuestionType(named)) return named;
  if (options.length >= 2 && options.includes(correctAnswer)) return 'single_choice';
  return KINDS.find((kind) => QUESTION_TYPES[kind].choices?.includes(correctAnswer)) ?? null;
}

function faultOf({ front, back, questionType, options, correctAnswer }: ReadCard): string | null {
  const start = front.slice(0, 40);
  if (!front || !back) return '丢弃无效闪卡：front/back 为空';
  if (!questionType) return `丢弃无法作答的闪卡（非选择/判断题）：${start}`;
  const { name, choices } = QUESTION_TYPES[questionType];
  if (choices) {
    return choices.includes(correctAnswer)
      ? null
      : `丢弃${name}（correct_answer 非 ${choices.join('/')}）：${start}`;
  }
  const isAnswerable = options.length >= 2 && options.includes(correctAnswer);
  return isAnswerable ? null : `丢弃${name}（选项不足或答案不在选项中）：${start}`;
}
