import { afterEach, beforeEach, expect, test } from 'vitest';
import { getDatabase } from '../db/index.ts';
import { appendMessages, listSessionHistory } from '../db/sessions.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import type { QuizQuestion, SessionMessage } from '../shared/records/learning.ts';
import { listPreclass, startPreclass, stopPreclass, yieldToHuman } from './aiLearner.ts';
import { type Class, openClass } from './class.fixture.ts';
import { askSimulatedLearner, buildClassroomRecord } from './simulatedLearner.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
  lesson.answer('learner', { say: '因为水被光分解。', quiz_picks: [{ q: 1, pick: '乙' }] });
});
afterEach(() => lesson.close());

const done = { action: 'explain', reply: '讲完。', correctness: 'correct', step_completed: true };
const start = () => startPreclass({ kb_id: 1, course_name: '', session_id: lesson.session().id });
const job = () => listPreclass().find(({ session_id }) => session_id === lesson.session().id)!;
const question = {
  front: '一',
  back: '二',
  question_type: 'single_choice',
  options: ['甲', '乙'],
  correct_answer: '甲',
};

test('attends a lesson to its end, hands in its papers, and counts for nobody', async () => {
  lesson.answer('tutor', { action: 'preview_segment', reply: '先看。' }, done, done, done, done, done, done, {
    action: 'complete_session',
  });
  lesson.answer('examiner', { flashcards: [question] });
  expect(start()).toMatchObject({ state: 'queued', steps_total: 3, title: lesson.lesson.title });
  expect(start()).toMatchObject({ branches: [] });
  await eventually(() => expect(job().state).toBe('done'));
  expect(job().branches.map(({ step, state, turns }) => [step, state, turns])).toEqual([
    [0, 'done', 2],
    [1, 'done', 2],
    [2, 'done', 2],
  ]);
  const { messages } = lesson.session();
  expect(messages.filter(({ quiz }) => quiz?.answers?.[0]?.picked === '乙')).toHaveLength(3);
  expect(listSessionHistory()).toMatchObject([{ status: 'active', is_taught: 1, attended_at: null }]);
  const count = (rows: string) => getDatabase().prepare(`SELECT COUNT(*) FROM ${rows}`).pluck().get();
  expect([count('study_log'), count('flashcards WHERE last_review > 0 OR collected')]).toEqual([0, 0]);
});

test('a class that the tutor ends with his first words counts for nobody either', async () => {
  lesson.answer('tutor', { action: 'complete_session' });
  start();
  await eventually(() => expect(job().state).toBe('done'));
  expect(lesson.session()).toMatchObject({ status: 'completed', completed_at: null });
  expect(getDatabase().prepare('SELECT COUNT(*) FROM study_log').pluck().get()).toBe(0);
});

test('gives the step back to the learner who speaks himself, and the class to one who takes it over', async () => {
  lesson.answer('tutor', { ...done, step_completed: false });
  start();
  await eventually(() => expect(job().branches[0]?.turns).toBeGreaterThan(0));
  yieldToHuman(lesson.session().id, 0);
  await eventually(() => expect(job().branches).toHaveLength(2));
  expect(job().branches[0]).toMatchObject({ state: 'stopped', message: '你自己在上这一段，替身让开' });
  yieldToHuman(lesson.session().id);
  expect(job()).toMatchObject({ state: 'stopped', message: '你自己在上课，替身让开' });
  stopPreclass(lesson.session().id);
  expect(job().message).toBe('你自己在上课，替身让开');
});

test('a tutor who fails costs one step', async () => {
  lesson.answer('tutor', { action: 'preview_segment', reply: '先看。' }, '', done);
  start();
  await eventually(() => expect(job().state).toBe('stopped'));
  expect(job().branches).toMatchObject([
    { step: 0, state: 'failed', message: expect.stringMatching(/^这一段没上完/) },
    { step: 2, state: 'done' },
  ]);
  expect(job().message).toMatch(/^能替身的几段都上完了/);
});

test('a tutor who never finishes a step keeps the AI for thirty turns', async () => {
  lesson.answer('tutor', { ...done, step_completed: false });
  start();
  await eventually(() => expect(job().state).toBe('stopped'));
  expect(job().branches).toMatchObject([
    { step: 0, state: 'stopped', turns: 30, message: expect.stringMatching(/^这一段上了 30 回合/) },
    { step: 2, state: 'stopped', turns: 30 },
  ]);
});

const questions = [
  { card_id: 1, front: '一', question_type: 'single_choice', options: ['甲  甲', '乙'], node_id: null },
  { card_id: 2, front: '二', question_type: 'true_false', options: [], node_id: null },
] satisfies QuizQuestion[];

test('the AI reads its step as the learner heard it, and its paper last', async () => {
  const said: SessionMessage[] = [
    { role: 'assistant', content: '讲一段。', action: 'explain', step: 0 },
    { role: 'assistant', content: '别处。', step: 1 },
    { role: 'buddy', content: '没问出口' },
    { role: 'buddy', content: '为什么？', asked: true },
    { role: 'user', content: '因为光。', step: 0 },
    { role: 'assistant', content: '旧卷子', action: 'quiz', quiz: { questions, answers: [] } },
    { role: 'assistant', content: '卷子', action: 'quiz', quiz: { questions }, step: 0 },
  ];
  const messages = appendMessages(lesson.session().id, said)!;
  lesson.answer('learner', {
    say: ' 我选\n好了 ',
    quiz_picks: [
      { q: 1, pick: '甲 甲' },
      { q: '1', pick: '丙' },
      { q: 2, pick: '是' },
      { q: 3, pick: '乙' },
    ],
  });
  const reply = await askSimulatedLearner(buildClassroomRecord(messages, 0));
  expect(reply).toMatchObject({
    say: '我选 好了',
    picks: [
      { card_id: 1, picked: '甲  甲' },
      { card_id: 2, picked: '' },
    ],
  });
  const request = lesson.asked('learner')[0]!;
  expect(request.map(({ role, content }) => `${role} ${content.split('\n')[0]}`)).toEqual([
    'user 请开始。',
    'assistant 讲一段。',
    'user [同学] 为什么？',
    'user 因为光。',
    'user [随堂测验]',
    'user 【轮到你说话】课堂记录到上面为止，老师最后那段话就是要你回应的那一段。',
  ]);
  expect(request.at(-1)!.content).toMatch(
    /【这张卷子还没交，共 2 题】\n1\. 一\n {3}选项：甲 {2}甲 ｜ 乙\n2\. 二\n {3}（判断题：.*）\n\n只输出一个 JSON 对象，字段是 say、quiz_picks。$/,
  );

  lesson.answer('learner', '');
  expect(await askSimulatedLearner(buildClassroomRecord(messages, 0))).toMatchObject({
    say: '你往下讲吧',
    picks: [],
  });
});
