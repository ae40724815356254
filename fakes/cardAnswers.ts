/** Flashcards and their exam points: the sample questions that fit the material, else statements from it. */
import type { Answer } from './answer.ts';
import { QUESTIONS, type SampleQuestion } from './questions.ts';
import { sentencesOf } from './textAnswers.ts';

export const CARD_ANSWERS: Answer[] = [
  { fits: /^\{"lesson_title":/, answer: quiz },
  { fits: /^\{"lesson":/, answer: takeHome },
  { fits: /^\{"node":.*"gaps":\[[^\]]*\]\}$/s, answer: fillGaps },
  { fits: /^\{"node":.*"cards":\[/s, answer: judge },
];

const CARDS_OF_A_QUIZ = 3;
const POINTS_OF_A_NODE = 4;

export interface Node {
  id: number;
  title: string;
  content?: string;
  text?: string;
}

interface ExistingCard {
  front: string;
}

/** New nodes come with their own text; for a step there is only what was said. */
function quiz(prompt: string) {
  const { taught, nodes, existing_cards } = JSON.parse(prompt) as {
    taught: string;
    nodes: Node[];
    existing_cards: ExistingCard[];
  };
  if (nodes.some(({ text }) => text === undefined)) return cardsAbout(taught, nodes, existing_cards);
  const isNew = isNewTo(existing_cards);
  const ofNode = (node: Node) => questionsOn(node).filter(isNew).slice(0, 1);
  return { flashcards: nodes.flatMap((node) => ofNode(node).map((question) => cardOf(question, node))) };
}

/** About what the tutor has said of the book, not how he has greeted. */
function takeHome(prompt: string) {
  const { lesson, chat_history, nodes, existing_cards } = JSON.parse(prompt);
  const taught = sentencesOf(lesson?.source_text ?? '').filter((sentence) => chat_history.includes(sentence));
  return cardsAbout(taught.join('\n'), nodes, existing_cards);
}

function cardsAbout(text: string, nodes: Node[], existing: ExistingCard[]) {
  const questions = questionsAbout(text).filter(isNewTo(existing)).slice(0, CARDS_OF_A_QUIZ);
  return { flashcards: questions.map((question) => cardOf(question, closestNode(question, nodes))) };
}

function judge(prompt: string) {
  const { node, cards } = JSON.parse(prompt) as { node: Node; cards: ExistingCard[] };
  const questions = questionsOn(node);
  const missing = questions.filter(isNewTo(cards));
  const covered = questions.filter((question) => !missing.includes(question));
  const points = (list: SampleQuestion[]) => list.map(({ point }) => point);
  const score = Math.round((covered.length / Math.max(questions.length, 1)) * 100);
  return { covered: points(covered), missing: points(missing), score };
}

function fillGaps(prompt: string) {
  const { node, gaps } = JSON.parse(prompt) as { node: Node; gaps: string[] };
  const questions = questionsOn(node).filter(({ point }) => gaps.includes(point));
  return { flashcards: questions.map((question) => cardOf(question, node)) };
}

function questionsOn({ title, content, text }: Node): SampleQuestion[] {
  const own = QUESTIONS.filter(({ node }) => node === title);
  const questions = own.length > 0 ? own : questionsAbout(`${content}\n${text}`);
  return questions.slice(0, POINTS_OF_A_NODE);
}

const isNewTo = (existing: ExistingCard[]) => (question: SampleQuestion) =>
  !existing.some(({ front }) => front === question.front);

export function questionsAbout(text: string): SampleQuestion[] {
  const known = QUESTIONS.filter(({ words }) => words.every((word) => text.includes(word)));
  return known.length > 0 ? known : statementsOf(text);
}

/** From any text: what it says is right. */
function statementsOf(text: string): SampleQuestion[] {
  const plain = text.replace(/^\*\*.*\*\*$|^\[.*\]$|^#.*|^(?:- |讲解：)|.*这节课的主线.*/gm, '');
  const sentences = plain.match(/[^。！？\n]{10,60}(?=。)/g) ?? [];
  return sentences.slice(0, POINTS_OF_A_NODE).map((sentence) => ({
    words: [],
    point: `能判断「${sentence}」说得对不对`,
    front: `${sentence}。`,
    answer: '对',
    back: '材料里就是这样说的。',
    importance: 1,
  }));
}

export function cardOf({ front, back, options, answer, importance }: SampleQuestion, node?: Node) {
  return {
    front,
    back,
    node_id: node?.id ?? 0,
    node_title: node?.title ?? '',
    question_type: options ? 'single_choice' : 'true_false',
    options: options ?? [],
    correct_answer: answer,
    importance,
  };
}

/** The node whose title has the most characters of the question. */
function closestNode({ front, point }: SampleQuestion, nodes: Node[]): Node | undefined {
  const common = ({ title }: Node) => [...title].filter((char) => (front + point).includes(char)).length;
  return nodes.toSorted((a, b) => common(b) / b.title.length - common(a) / a.title.length)[0];
}
