/** Exams: open questions on what the cards only touch, graded by how much of each point the answer says. */
import type { Answer } from './answer.ts';
import { cardOf, type Node, questionsAbout } from './cardAnswers.ts';

export const EXAM_ANSWERS: Answer[] = [
  { fits: /^\{"nodes":\[/, answer: setPaper },
  { fits: /^\{"answers":\[/, answer: gradePaper },
];

type ExamNode = Node & { description: string };

interface WrittenAnswer {
  ordinal: number;
  node_id: number;
  question: string;
  reference: string;
  answer: string;
}

/** One question for each node, none twice. */
function setPaper(prompt: string) {
  const { nodes } = JSON.parse(prompt) as { nodes: ExamNode[] };
  const asked = new Set<string>();
  const questions = nodes.map((node) => {
    const known = questionsAbout(`${node.title}\n${node.content}\n${node.description}`);
    const { point, back } = known.find((each) => !asked.has(each.point)) ?? { point: '', back: '' };
    asked.add(point);
    const isOpen = /什么|谁|怎样/.test(point);
    return {
      node_id: node.id,
      node_title: node.title,
      question: isOpen
        ? `用自己的话讲清楚：${point}？把原因也说出来。`
        : `「${node.title}」说的是什么？它为什么成立？`,
      reference: pointsOf(isOpen ? back : node.content || node.title)
        .map((text, index) => `${index + 1}. ${text}`)
        .join('；'),
    };
  });
  return { questions };
}

const pointsOf = (text: string) => text.split(/[，。；：]/).filter((clause) => clause.trim().length > 3);

function gradePaper(prompt: string) {
  const { answers, nodes } = JSON.parse(prompt) as { answers: WrittenAnswer[]; nodes: Node[] };
  return {
    grades: answers.map(({ ordinal, node_id, question, reference, answer }) => {
      const points = reference.split('；').map((point) => point.replace(/^\d+\. /, ''));
      const missing = points.filter((point) => shareIn(answer, point) < 1 / 3);
      if (missing.length === 0) return { ordinal, score: 10, feedback: '每一环都讲到了，前后的因果也对。' };
      // Who speaks of the matter in words of his own has understood something.
      const isToThePoint = shareIn(question + reference, answer) > 1 / 6;
      const score = Math.max(Math.round((1 - missing.length / points.length) * 10), isToThePoint ? 5 : 0);
      const start = score > 0 ? '讲到了一部分。' : '';
      return {
        ordinal,
        score,
        feedback: `${start}缺的是这一环：${missing.join('，')}。`,
        card: cardFor(
          missing[0]!,
          nodes.find(({ id }) => id === node_id),
        ),
      };
    }),
  };
}

/** How many of a phrase's pairs of neighbouring characters are in the text. */
function shareIn(text: string, phrase: string): number {
  const words = phrase.replace(/[^\p{L}\p{N}]/gu, '');
  const pairs = Array.from(words.slice(1), (char, index) => words[index] + char);
  return pairs.filter((pair) => text.includes(pair)).length / Math.max(pairs.length, 1);
}

function cardFor(point: string, node?: Node) {
  const statement = { words: [], point, front: `${node?.title}：${point}。`, answer: '对' };
  return cardOf({ ...statement, back: '材料里就是这样说的。', importance: 2 }, node);
}
