/** In review: a tutor who answers from the material, one who files his answers into the map, and a coach for recalls. */
import type { Answer } from './answer.ts';
import { answerTo } from './classAnswers.ts';
import { shortTitle } from './textAnswers.ts';

export const REVIEW_ANSWERS: Answer[] = [
  { fits: /^\{"subject_kind":/, answer: answerQuestion },
  { fits: /^\{"chat_threads":/, answer: file },
  { fits: /^\{"node":.*"turn_limit":\d+,/s, answer: coach },
];

interface Question {
  question: string;
  card?: { correct_answer: string; explanation: string };
  node?: { title: string; notes: string };
  lesson: { origin: string; title: string; source_text: string };
  materials?: { title: string; text: string }[];
}

function answerQuestion(prompt: string) {
  const { question, card, node, lesson, materials = [] } = JSON.parse(prompt) as Question;
  const point = card
    ? `这道题的答案是「${card.correct_answer}」：${card.explanation}`
    : `先看「${node!.title}」。`;
  const origin = lesson.origin === 'textbook' ? `教材「${lesson.title}」` : '你自己的笔记';
  const notes = lesson.source_text.replace(/^讲解：/gm, '');
  const quotes = [
    `${origin}里是这样说的：\n\n> ${answerTo(question, notes)}`,
    ...materials.map(({ title, text }) => `你带来的「${title}」补充说：\n\n> ${answerTo(question, text)}`),
  ];
  return { answer: [point, ...quotes].join('\n\n') };
}

interface Talk {
  card?: { front: string; linked_node_id: number | null };
  node?: { linked_node_id: number };
  messages: { role: string; content: string }[];
  materials?: { title: string; text: string }[];
}

/** What was answered goes to the card that was talked about, and every material gets a card of its own below it. */
function file(prompt: string) {
  const { chat_threads } = JSON.parse(prompt.split('\n')[0]!) as { chat_threads: Talk[] };
  const root = Number(/^- #(\d+)/m.exec(prompt)?.[1]);
  const node_proposals = chat_threads.flatMap(({ card, node, messages, materials = [] }) => {
    const id = (card ?? node!).linked_node_id;
    const answer = messages.findLast(({ role }) => role === 'assistant')!.content.replace(/^> /gm, '');
    const title = shortTitle(card?.front ?? messages[0]!.content);
    return [
      id
        ? { type: 'update', node_id: id, title: '', description: `## 复习时弄清的一点\n\n${answer}` }
        : { type: 'create', parent_id: root, title, content: '复习时弄清的一点', description: answer },
      ...materials.map((material) => ({
        type: 'create',
        parent_id: id ?? root,
        title: material.title.replace(/\.\w+$/, ''),
        content: '课程以外的补充',
        description: `${material.text.slice(0, 400)}\n\n出处：${material.title}，是对课程的补充。`,
      })),
    ];
  });
  return { reply: '把这一轮弄清楚的几点补到了对应的卡片上。', node_proposals };
}

interface Recall {
  knowledge: { id: string; kind: string; title: string; parts: string[] }[];
  points: { id: string; kind: string; text: string }[];
  lit: string[];
  settled: { id: string; source: string }[];
  answer: string;
}

function coach(prompt: string) {
  const { knowledge, points, lit, settled, answer } = JSON.parse(prompt) as Recall;
  const heard = points
    .filter(({ id, text }) => !lit.includes(id) && isSaid(text, answer))
    .map(({ id }) => id);
  const isKnown = (id: string) => lit.includes(id) || heard.includes(id);
  const open = knowledge.filter(({ id }) => settled.every((each) => each.id !== id));
  const mastered = open.filter(({ parts }) => parts.every(isKnown));
  const left = open.filter((each) => !mastered.includes(each));
  const givenUp = /剩下的|全部告诉/.test(answer)
    ? left
    : /想不起|告诉我|跳过/.test(answer)
      ? left.slice(0, 1)
      : [];
  const next = left.find((each) => !givenUp.includes(each));
  return {
    feedback: feedback(heard.length, givenUp.length, next !== undefined),
    lit: heard,
    mastered: mastered.map(({ id }) => id),
    given_up: givenUp.map(({ id, parts }) => {
      const missing = points.filter((point) => parts.includes(point.id) && !isKnown(point.id));
      return {
        id,
        score: Math.round((1 - missing.length / parts.length) * 10),
        ok: missing.length < parts.length ? '你说到了其中一部分。' : '',
        gap: `还差：${missing.map(({ text }) => text).join(' ')}`,
      };
    }),
    wrong: [],
    question: next
      ? next.kind === 'scope'
        ? '它自己还有一点没讲到：做成这件事，靠的是什么？'
        : '它下面还有一块，解决的是另一个问题。想想是什么？'
      : '',
  };
}

function feedback(heard: number, givenUp: number, goesOn: boolean): string {
  if (!goesOn) return '这张卡片就回想到这里，主线你都走了一遍。';
  if (givenUp > 0) return '好，这一条我来说。';
  return heard > 0 ? '对，就是这样。' : '还没碰到要点，再往它起什么作用上想想。';
}

/** Half of the text's pairs of characters are enough: nobody says it word for word. */
function isSaid(text: string, answer: string): boolean {
  const words = text.replace(/[^\p{L}\p{N}]/gu, '');
  const pairs = Array.from(words, (char, index) => char + (words[index + 1] ?? ''));
  return pairs.filter((pair) => answer.includes(pair)).length >= pairs.length / 2;
}
