/*
 * Follows an exam from the choice of nodes over the questions to the grades and the cards made of
 * weak answers. Each test has an engine of its own, whose model replies with whatever
 * engine.model.answer returns at that moment, so the reply has to be set before start or submit is
 * called. What the model was asked is read from engine.model.requests, and what was kept from the
 * database.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { deck, type Engine, startEngine } from '../../ai/engine.fixture.ts';
import { grade } from '../../cards/grade.ts';
import type { NodeCards } from '../../cards/mastery.ts';
import { insertFlashcard, setFlashcardsImportance } from '../../db/cards/flashcards.ts';
import { deleteCards } from '../../db/cards/reviewCards.ts';
import { getDatabase } from '../../db/index.ts';
import { getExam, listExams } from '../../db/practice/exams.ts';
import { dumpDatabase } from '../../db/temporaryDatabase.fixture.ts';
import { pickExamNodes } from './examNodes.ts';
import { submit } from './grading.ts';
import { listMaps } from './maps.ts';
import { start } from './paper.ts';

const MAP = 1;

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
});
afterEach(() => engine.close());

/** A node with a card that was answered well just now, and one that is out of review. */
function strongNode(title: string, description = '长'.repeat(12_001)): number {
  // The default description is 12,001 characters long, one more than is sent to the model.
  const { id } = engine.node({ title, content: `${title}的摘要`, description });
  const card = {
    node_id: id,
    front: '问',
    back: '答',
    question_type: 'true_false',
    correct_answer: '对',
  } as const;
  // The good grade is what makes the node strong. The second card, with importance 0, must not
  // spoil that and is sent to the model as skipped.
  grade(insertFlashcard({ ...card, collected: 1 }).id, 4);
  insertFlashcard({ ...card, importance: 0 });
  return id;
}

/**
 * The id is unknown because a model may also give it as a string or give a wrong one; more
 * overrides any field.
 */
const question = (node_id: unknown, more = {}) => ({
  node_id,
  question: '为什么？',
  reference: '因为',
  ...more,
});
/**
 * Reads the last message of the latest request, so it must be called after the start or submit in
 * question.
 */
const payload = () => JSON.parse(engine.model.requests.at(-1)!.body.messages.at(-1)!.content);
/**
 * Its node_id of 0 is none of the test's nodes: a card made of it has to land on the node of its
 * question. An answer of '是' in place of '对' makes it unusable.
 */
const card = {
  front: '水放出氧气。',
  back: '对。',
  question_type: 'true_false',
  correct_answer: '对',
  node_id: 0,
  importance: 2,
};

/**
 * Ordinals begin at 1. Questions beyond the texts given are handed in without an answer.
 */
const written = (...texts: string[]) => texts.map((answer, index) => ({ ordinal: index + 1, answer }));

async function paperOf(count: number) {
  // Always four strong nodes, as start refuses fewer, however few questions the model then gives.
  const nodes = ['甲', '乙', '丙', '丁'].map((title) => strongNode(title));
  engine.model.answer = () => ({ questions: nodes.slice(0, count).map((id) => question(id)) });
  return start(MAP);
}

it('asks about what the learner has seen and heard', async () => {
  const body = '| 键 | 桶 |\n|---|---|\n| 小明 | 3 |\n\n```js\nhash % 8\n```';
  const lecture = deck({ title: '桶号', body, steps: [{ say: '取余数，才落在数组之内。' }] });
  const nodes = ['甲', '乙', '丙', '丁'].map((title) => strongNode(title, lecture));
  engine.model.answer = () => ({ questions: [question(nodes[0])] });
  await start(MAP);
  // The deck reaches the model as plain text: the title as a heading, the body with its table and
  // code untouched, then the spoken words.
  expect(payload().nodes[0].description).toBe(`### 桶号\n\n${body}\n\n讲解：取余数，才落在数组之内。`);
});

it('asks about strong nodes, first those that no exam has asked about', async () => {
  const nodes = ['甲', '乙', '丙'].map((title) => strongNode(title));
  await expect(start(MAP)).rejects.toThrow('这张图上练稳的知识点只有 3 个，凑不出一场（至少 4 个）。');
  nodes.push(strongNode('丁'));
  // Strong as well, but a root is not asked about: below, five nodes have cards and only four
  // count as strong.
  const root = strongNode('根');
  getDatabase().prepare(`UPDATE nodes SET node_type = 'root' WHERE id = ?`).run(root);
  // The first question is sound. The second has an unknown id but is matched by its title in spite
  // of the space, and the third gives its id as a string. The fourth names no node and the fifth
  // has a blank reference, so both are dropped.
  engine.model.answer = () => ({
    questions: [
      question(nodes[0]),
      question(99, { node_title: ' 乙' }),
      question(String(nodes[2])),
      question(99),
      question(nodes[3], { reference: ' ' }),
    ],
  });
  const [paper, same] = await Promise.all([start(MAP), start(MAP)]);
  expect(same).toEqual(paper);
  // Two starts at once share one request, and the start refused before them has sent none.
  expect(engine.model.requests).toHaveLength(1);
  expect(paper).toMatchObject({ status: 'answering', total: null });
  expect(paper.answers.map(({ ordinal, node_id }) => [ordinal, node_id])).toEqual([
    [1, nodes[0]],
    [2, nodes[1]],
    [3, nodes[2]],
  ]);
  expect(payload().nodes[0]).toMatchObject({
    content: '甲的摘要',
    cards: [{ skipped: false }, { skipped: true }],
  });
  expect(payload().nodes[0].description).toBe(`${'长'.repeat(12_000)}…`);

  // 丁 is still untested, as its only question was dropped.
  expect(listMaps()).toMatchObject([
    { strong_nodes: 4, untested_nodes: 1, carded_nodes: 5, last_total: null },
  ]);
  // With the paper graded, the next start makes a new one, and asks only about 丁, which no exam
  // has had yet.
  getDatabase().exec(`UPDATE exams SET status = 'graded'`);
  engine.model.answer = () => ({ questions: [] });
  await expect(start(MAP)).rejects.toThrow('这次没能出可用的题目，请再试一次');
  expect(payload().nodes.map(({ id }: { id: number }) => id)).toEqual([nodes[3]]);
});

// At most eight are taken. In the first case the eight new nodes fill the paper; in the second the
// only new one stands alone and is not joined by old ones. In the third the earliest times come
// first, 2 and 6 keep their order at 300 each, and 7 and 1 with the latest times are left out.
it.each([
  ['all but a few that were', { 1: 500, 9: 100 }, [2, 3, 4, 5, 6, 7, 8, 10]],
  ['the only one that was not', { 1: 1, 2: 1, 3: 1, 4: 1, 5: 1, 6: 1, 7: 1, 9: 1, 10: 1 }, [8]],
  [
    'the longest ago when all were',
    { 1: 900, 2: 300, 3: 700, 4: 100, 5: 200, 6: 300, 7: 800, 8: 600, 9: 500, 10: 400 },
    [4, 5, 2, 6, 10, 9, 8, 3],
  ],
])('of ten nodes that may have been examined it takes %s', (_, examined, picked) => {
  const strong = Array.from({ length: 10 }, (_, index) => ({ node_id: index + 1 }) as NodeCards);
  // Object keys are strings, so they are turned back into the numbers by which nodes are looked
  // up.
  const times = new Map(Object.entries(examined).map(([id, time]) => [Number(id), time]));
  expect(pickExamNodes(strong, times).map(({ node_id }) => node_id)).toEqual(picked);
});

it('grades a paper once, however often it is handed in, with one card for each weak answer', async () => {
  const { id, answers } = await paperOf(4);
  // Scores are rounded and kept within 0 to 10: 7.6 gives 8, 12 gives 10 and -1 gives 0. The
  // ordinal '2' counts as 2, and the second grade for that question is ignored. The fourth answer
  // has no grade and is left out of the total: 18 of 30 points give 60.
  engine.model.answer = () => ({
    grades: [
      { ordinal: 1, score: 7.6, feedback: ' 缺一环 ', card },
      { ordinal: '2', score: 12, feedback: '', card },
      { ordinal: 2, score: 0, feedback: '' },
      { ordinal: 3, score: -1, feedback: '', card: { ...card, correct_answer: '是' } },
    ],
  });
  const before = dumpDatabase().flashcards!.length;
  engine.events.length = 0;
  const handIn = () => submit(id, written('水分解', '光', '膜', '酶'));
  const [paper, same] = await Promise.all([handIn(), handIn()]);
  expect(same).toEqual(paper);
  expect(await handIn()).toEqual(paper);
  // One request for the questions and one for the grades, though the paper was handed in three
  // times.
  expect(engine.model.requests).toHaveLength(2);
  expect(payload().answers[0]).toMatchObject({ ordinal: 1, answer: '水分解', reference: '因为' });

  expect(paper).toMatchObject({ status: 'graded', total: 60 });
  expect(paper.answers.map(({ score }) => score)).toEqual([8, 10, 0, null]);
  const cards = dumpDatabase().flashcards!.slice(before);
  // Only the first answer gets a card. The second has full marks, the card for the third is
  // unusable and the fourth has no grade. It stays uncollected, as submit was not asked to
  // collect.
  expect(cards).toMatchObject([
    { id: paper.answers[0]!.card_id, node_id: answers[0]!.node_id, collected: 0 },
  ]);
  expect(paper.answers.slice(1).map(({ card_id }) => card_id)).toEqual([null, null, null]);
  expect(engine.events.filter(({ event }) => event === 'review:changed')).toHaveLength(1);
});

// The total is the share of the points to be had: 7, 8 and 8 of 30 give 76.7. An answer without a
// grade is left out, so 7 and 8 of 20 give 75. With '', '7' and true it is 7 of 20: one of the odd
// scores counts as 0, the other not at all. A blank answer counts as 0 out of 10 whatever the
// model says, hence 10 of 30 in the fourth and fifth cases.
it.each([
  [['光', '水', '酶'], [7, 8, 8], 76.7],
  [['光', '水', '酶'], [7, 8, null], 75],
  [['光', '水', '酶'], ['', '7', true], 35],
  [['光', ' ', ''], [10], 33.3],
  [['光', ' ', ''], [10, 10, 10], 33.3],
  [['', '', ''], [5], 0],
])('the answers %j with the scores %j give the total %j', async (texts, scores, total) => {
  const { id } = await paperOf(3);
  engine.model.answer = () => ({ grades: scores.map((score, index) => ({ ordinal: index + 1, score })) });
  expect(await submit(id, written(...texts))).toMatchObject({ status: 'graded', total });
});

it('collects the new cards when asked to, and makes them from the paper where the model gives none', async () => {
  const nodes = ['甲', '乙', '丙', '丁'].map((title) => strongNode(title));
  const references = ['光', '水', '酶', '膜'];
  // Each reference differs, so that the options of a card made from the paper can be told apart.
  const questions = nodes.map((id, index) => question(id, { reference: references[index] }));
  engine.model.answer = () => ({ questions });
  const { id } = await start(MAP);
  const unanswerable = { ...card, correct_answer: '是' };
  const grades = [
    { ordinal: 1, score: 5, card },
    { ordinal: 2, score: 9, card: unanswerable },
    { ordinal: 3, score: 10 },
  ];
  engine.model.answer = () => ({ grades });
  const { answers } = await submit(id, written('光', '水', '酶', ''), true);
  // Only full marks go without a card: 9 still gets one, and so does the blank fourth answer,
  // which has no grade.
  expect(answers.map(({ card_live }) => card_live)).toEqual([1, 1, 0, 1]);
  const made = (node_id: number, correct_answer: string) => ({ node_id, correct_answer, collected: 1 });
  // The first card is the model's own. The others are made from the paper, with the question's
  // reference as the right answer; for the second, the references of the other questions follow it
  // as wrong options.
  expect(dumpDatabase().flashcards!.slice(-3)).toMatchObject([
    made(nodes[0]!, '对'),
    { ...made(nodes[1]!, '水'), options: JSON.stringify(['水', '光', '酶', '膜']) },
    made(nodes[3]!, '膜'),
  ]);
  // Nothing is promised of those that the learner takes out again.
  deleteCards([answers[0]!.card_id]);
  setFlashcardsImportance([answers[1]!.card_id], 0);
  expect(getExam(id)!.answers.map(({ card_live }) => card_live)).toEqual([0, 0, 0, 1]);
});

it.each<[string, unknown]>([
  ['prose', '抱歉，我不能批改。'],
  ['no grades', { grades: [] }],
  ['grades of other questions', { grades: [{ ordinal: 9, score: 8 }] }],
  ['a word in place of a score', { grades: [{ ordinal: 1, score: '好' }] }],
])('takes %s for no grading, and grades the paper when it is handed in again', async (_, answer) => {
  const { id } = await paperOf(2);
  engine.model.answer = () => answer;
  await expect(submit(id, written('写了很久'))).rejects.toThrow('考试 · 批改返回空结果');
  // A failed paper is given again instead of a new one, with the answers that were handed in.
  expect(await start(MAP)).toMatchObject({
    id,
    status: 'failed',
    error: '考试 · 批改返回空结果',
    answers: [{ answer: '写了很久' }, { answer: '' }],
  });
  engine.model.answer = () => ({ grades: [{ ordinal: 1, score: 9 }] });
  // An empty hand-in keeps the stored answers. The first gets 9 and the blank one 0, so 9 of 20
  // points give 45.
  await submit(id, []);
  expect(listExams(MAP)).toMatchObject([{ total: 45, answers: [{ answer: '写了很久' }, {}] }]);
});

it('leaves nothing behind when the cards or grades of a paper cannot be written', async () => {
  const { id } = await paperOf(2);
  engine.model.answer = () => ({
    grades: [
      { ordinal: 1, score: 5, card },
      { ordinal: 2, score: 5 },
    ],
  });
  // Fails at the second answer only, so anything written before it would show below if it were not
  // rolled back.
  getDatabase().exec(`CREATE TRIGGER full BEFORE UPDATE OF score ON exam_answers WHEN NEW.ordinal = 2
    BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
  const before = dumpDatabase().flashcards;
  await expect(submit(id, [])).rejects.toThrow('disk full');
  expect(dumpDatabase().flashcards).toEqual(before);
  // The failure itself is still noted on the paper, although the grades and cards are rolled back.
  expect(getExam(id)).toMatchObject({ status: 'failed', answers: [{ score: null }, {}] });
});
