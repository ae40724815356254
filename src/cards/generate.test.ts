import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { planStep } from '../course/plan/plan.fixture.ts';
import { setLogSink } from '../shared/log.ts';
import { generateForGaps, generateForSessionEnd, generateForStep } from './generate.ts';
import { validateCards } from './validateCards.ts';

let warnings: string[];
beforeEach(() => {
  warnings = [];
  setLogSink((level, message) => level === 'warn' && warnings.push(message));
});
afterEach(() => setLogSink(() => {}));

const candidates = [
  { id: 12, title: '光反应' },
  { id: 13, title: '暗反应' },
  { id: 14, title: '暗反应 ' },
];
const choice = {
  front: '氧气从哪里来？',
  back: '来自水。',
  question_type: 'single_choice',
  options: ['水', '二氧化碳'],
  correct_answer: '水',
  importance: 2,
  node_id: 12,
  node_title: '',
};
const { question_type: _, ...untyped } = choice;

it.each([
  ['a typed choice', choice, { questionType: 'single_choice', options: ['水', '二氧化碳'] }],
  [
    'outer blanks',
    { ...choice, correct_answer: ' 水 ', options: [' 水', '', '糖'] },
    { options: ['水', '糖'] },
  ],
  [
    'numbers',
    { ...choice, correct_answer: 6, options: [6, 12] },
    { correctAnswer: '6', options: ['6', '12'] },
  ],
  [
    'formulas',
    {
      ...choice,
      front: '$\\frac{1}{2}mv^2$ 是什么？',
      correct_answer: '\\(E_k\\)',
      options: ['$E_k$', '动量'],
    },
    { front: '1/2mv² 是什么？', correctAnswer: 'Eₖ' },
  ],
  [
    'no type but options',
    { ...untyped, options: ['对', '错'], correct_answer: '对' },
    { questionType: 'single_choice' },
  ],
  ['no type, no options', { ...untyped, options: [], correct_answer: '对' }, { questionType: 'true_false' }],
  [
    'a verdict with options',
    { ...choice, question_type: 'true_false', correct_answer: '错' },
    { options: [] },
  ],
  ['another word for true', { ...choice, question_type: 'true_false', correct_answer: '正确' }, null],
  ['an answer that is no option', { ...choice, correct_answer: '空气' }, null],
  ['equal options', { ...choice, options: ['水', '糖', '水'] }, { options: ['水', '糖'] }],
  ['only equal options', { ...choice, options: ['水', '水'] }, null],
  [
    'the letter of a place',
    { ...choice, options: ['糖', '糖', '水'], correct_answer: 'C' },
    { correctAnswer: '水' },
  ],
  [
    'the letter of an option',
    { ...choice, options: ['B. 糖', 'A. 水'], correct_answer: 'a.' },
    { correctAnswer: 'A. 水' },
  ],
  [
    'the letter of a place, with which a formula begins',
    { ...choice, options: ['F = m/a', 'a = F/m'], correct_answer: 'A' },
    { correctAnswer: 'F = m/a' },
  ],
  ['a letter as an option', { ...choice, options: ['B', 'A'], correct_answer: 'A' }, { correctAnswer: 'A' }],
  ['a letter that no option has', { ...choice, correct_answer: 'D' }, null],
  ['one option', { ...choice, options: ['水'] }, null],
  ['an open question', { ...untyped, options: [], correct_answer: '水' }, null],
  ['no explanation', { ...choice, back: ' ' }, null],
  ['importance as text', { ...choice, importance: '3' }, { importance: 3 }],
  ['importance 0', { ...choice, importance: 0 }, { importance: 1 }],
  ['importance 7', { ...choice, importance: 7 }, { importance: 1 }],
  ['a node id as text', { ...choice, node_id: '13' }, { nodeId: 13 }],
  ['a title that only one node has', { ...choice, node_id: 99, node_title: ' 光反应' }, { nodeId: 12 }],
  ['a title of two nodes', { ...choice, node_id: 99, node_title: '暗反应' }, { nodeId: null }],
])('a card with %s', (_, item, expected) => {
  const { cards, unbound } = validateCards([item as typeof choice], candidates);
  expect(cards).toEqual(expected ? [expect.objectContaining(expected)] : []);
  expect(unbound).toBe(cards.filter(({ nodeId }) => nodeId === null).length);
  expect(warnings).toHaveLength(expected ? 0 : 1);
});

it('keeps one of several equal questions', () => {
  const other = { ...choice, correct_answer: '二氧化碳' };
  const { cards } = validateCards([choice, { ...choice, back: '还是水。' }, other], candidates);
  expect(cards.map(({ correctAnswer }) => correctAnswer)).toEqual(['水', '二氧化碳']);
});

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
});
afterEach(() => engine.close());
const payload = () => JSON.parse(engine.model.requests.at(-1)!.body.messages.at(-1)!.content);

it('asks about a step with no more text than a prompt takes', async () => {
  engine.model.answer = () => ({
    flashcards: [choice, { ...choice, front: '水呢？', node_id: 99 }, { ...choice, back: '' }],
  });
  const cards = await generateForStep({
    lessonTitle: '水从哪里来',
    step: planStep(1),
    taught: '光'.repeat(40_001),
    nodes: candidates,
    existingCards: [{ front: '问', correct_answer: '对', importance: 0 }],
  });
  expect(cards.map(({ nodeId }) => nodeId)).toEqual([12, null]);
  expect(payload()).toMatchObject({ lesson_title: '水从哪里来', step: { n: 1 }, must_cover_nodes: [] });
  expect(payload().existing_cards).toEqual([{ front: '问', correct_answer: '对', skipped: true }]);
  expect(payload().taught).toHaveLength(40_000);
  expect(warnings.join()).toMatch(/丢弃无效闪卡.*\[StepQuiz\] 1\/2 道题没挂到知识点节点/);
});

it('makes cards of what was really said in a class', async () => {
  engine.model.answer = () => ({ flashcards: [] });
  await generateForSessionEnd({
    lesson: null,
    messages: [
      { role: 'assistant', action: 'explain', content: ' 光合作用。 ' },
      { role: 'buddy', content: '为什么？', asked: false },
      { role: 'buddy', content: '水呢？', asked: true },
      { role: 'user', content: '' },
      { role: 'user', content: '懂了' },
    ],
    nodes: candidates,
    existingCards: [],
  });
  expect(payload().chat_history).toBe('[explain]\n光合作用。\n\n[同学]\n水呢？\n\n[用户]\n懂了');
});

it('gives cards for gaps to their node, and takes no refusal for an empty list', async () => {
  const node = { id: 5, title: '水', content: '', text: '', path: [] };
  engine.model.answer = () => ({ flashcards: [choice] });
  expect(await generateForGaps({ node, existingCards: [], gaps: ['氧'] })).toMatchObject([{ nodeId: 5 }]);
  engine.model.answer = () => '抱歉，我不能出题。';
  await expect(generateForGaps({ node, existingCards: [], gaps: ['氧'] })).rejects.toThrow(
    '闪卡 · 按缺失考点补卡返回空结果',
  );
});
