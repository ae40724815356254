import { afterEach, beforeEach, expect, test } from 'vitest';
import { appendMessages } from '../db/sessions.ts';
import type { SessionMessage } from '../shared/records/learning.ts';
import { type Class, openClass } from './class.fixture.ts';
import { buddyAsk } from './classmate.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

const said = (role: SessionMessage['role'], content: string, more: Partial<SessionMessage> = {}) => ({
  role,
  content,
  ...more,
});

test('asks for reasons of what was just taught, and nothing twice', async () => {
  appendMessages(lesson.session().id, [
    said('assistant', '今天讲光反应。', { action: 'preview_segment' }),
    said('user', '继续'),
    said('assistant', '水被光分解。', { action: 'explain' }),
    said('buddy', '为什么是 水？', { asked: false }),
    said('buddy', '为什么要光？', { asked: true }),
    said('assistant', '下一步。', { action: 'preview_segment' }),
    said('assistant', '**氧气**\n\n氧气来自水。', { action: 'explain', step: 1 }),
    said('assistant', '【随堂测验】', { action: 'quiz' }),
  ]);
  const questions = [
    ' 为什么\n是水？',
    5,
    '',
    '氧气 为什么来自水？',
    '氧气为什么来自水？',
    '甲？',
    '乙？',
    '丙？',
  ];
  lesson.answer('classmate', { questions });
  const { id } = lesson.session();
  const [asked, same] = await Promise.all([buddyAsk(id), buddyAsk(id)]);
  expect(same).toBe(asked);
  expect(asked.map(({ content }) => content)).toEqual(['氧气 为什么来自水？', '甲？', '乙？']);
  expect(lesson.session().messages.slice(-3)).toEqual(asked);
  expect(asked[0]).toMatchObject({ asked: false, step: 1 });
  expect(lesson.asked('classmate')[0]!.map(({ content }) => content)).toEqual([
    `【课堂记录】
学习者：继续
老师：水被光分解。
我（心里想过、没问出口）：为什么是 水？
我（已经问出口的）：为什么要光？`,
    '【老师刚讲完这段】\n**氧气**\n\n氧气来自水。',
  ]);

  expect(await buddyAsk(lesson.session().id)).toEqual([]);
  expect(lesson.asked('classmate')).toHaveLength(1);
});

test('a classmate who has nothing to ask is asked no more about it, one who fails is', async () => {
  const { id } = lesson.session();
  appendMessages(id, [said('assistant', '一'), said('assistant', '二\n三')]);
  lesson.answer('classmate', '抱歉。', { questions: [] }, { questions: ['为什么？'] });
  for (let visit = 0; visit < 3; visit++) expect(await buddyAsk(id)).toEqual([]);
  expect(lesson.asked('classmate')).toHaveLength(2);
  appendMessages(id, [said('assistant', '四\n五')]);
  expect(await buddyAsk(id)).toMatchObject([{ content: '为什么？' }]);
});

test.each([
  ['ask_reasoning', '为什么？\n想一想。'],
  ['recap_segment', '为什么？\n想一想。'],
  ['explain', '对，就是这样。'],
])('nobody interrupts after %s with %j', async (action, content) => {
  appendMessages(lesson.session().id, [said('assistant', '一'), said('assistant', content, { action })]);
  lesson.answer('classmate', { questions: ['为什么？'] });
  expect(await buddyAsk(lesson.session().id)).toEqual([]);
});

test.each([
  ['asks about his quiz', {}],
  [
    'is told what was wrong in it',
    { answers: [{ card_id: 1, picked: '错', expected: '对', correct: false }] },
  ],
])('nobody interrupts a learner who %s', async (_, handedIn) => {
  const question = {
    card_id: 1,
    front: '水被分解？',
    question_type: 'true_false' as const,
    options: [],
    node_id: null,
  };
  appendMessages(lesson.session().id, [
    said('assistant', '水被光分解。'),
    said('assistant', '', { action: 'quiz', quiz: { questions: [question], ...handedIn } }),
    said('user', '什么叫分解？'),
    said('assistant', '分解就是分开。\n水分成氢和氧。'),
  ]);
  lesson.answer('classmate', { questions: ['为什么？'] });
  expect(await buddyAsk(lesson.session().id)).toEqual([]);
});
