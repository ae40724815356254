import { afterEach, beforeEach, expect, test } from 'vitest';
import { deck } from '../ai/engine.fixture.ts';
import { grade } from '../cards/grade.ts';
import { addLesson } from '../course/course.fixture.ts';
import { getDatabase } from '../db/index.ts';
import { type Class, openClass } from './class.fixture.ts';
import { sendMessage, switchLesson } from './controller.ts';
import { answerQuiz } from './paper.ts';
import { recallMessages } from './recallMessages.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

const done = { action: 'explain', reply: '讲完。', correctness: 'correct', step_completed: true };
const begun = { ...done, reply: '讲一半。', step_completed: false };
const question = {
  front: '水从哪里来？',
  back: '因为甲。',
  question_type: 'single_choice',
  options: ['甲', '乙'],
  correct_answer: '甲',
};
const send = (answer: string, more = {}) => sendMessage(lesson.session().id, { answer, ...more });
/** What the tutor was told in his last turn, by the label or the name of the field. */
const told = (label: string) =>
  lesson
    .asked('tutor')
    .at(-1)!
    .find(({ content }) => content.startsWith(label))?.content;
const instruction = () => JSON.parse(told('【会话状态】')!.slice(6)).current_step.instruction as string;
const handIn = (picked: string) => {
  const { id, messages } = lesson.session();
  const index = messages.findLastIndex(({ quiz }) => quiz);
  const { card_id } = messages[index]!.quiz!.questions[0]!;
  return answerQuiz(id, index, [{ card_id, picked }], { answer: '' });
};

test('a new step begins with what the learner has said, what he got wrong, and how the last one ended', async () => {
  lesson.answer('examiner', { flashcards: [question] }, { flashcards: [] });
  lesson.answer('tutor', begun, done, { ...begun, reply: '差在水。' }, begun);
  await send('继续');
  await send('> 原文的一句\n我没学过化学，\n 为什么是水？');
  await handIn('乙');
  await send('刚才那一点我没听懂');

  expect(told('【学习者说过】')).toMatch(/）\n- 我没学过化学， 为什么是水？$/);
  expect(told('【学习者答错过】')).toMatch(/）\n- 水从哪里来？｜他答：乙｜正确的是：甲$/);
  expect(told('【这一课分段在讲】')).toMatch(/\n【这一步依赖的几步已经上完】\n1\. 概念1/);
  const exchange = told('【上一步最后的往来】')!;
  expect(exchange.match(/^\[.+\]|^讲.*|^差.*/gm)).toEqual([
    '[用户]',
    '[explain]',
    '讲完。',
    '[随堂测验]',
    '[explain]',
    '差在水。',
  ]);
  expect(instruction()).toMatch(/^这一步还没有开讲，学习者先有话说/);

  await send('还有一处没懂');
  await send('懂了，继续');
  expect(instruction()).toMatch(/^这一步从预告开始/);
  await send('继续');
  expect(instruction()).toMatch(/^这一步是一个里程碑/);
  expect(told('【上一步最后的往来】')).toBeUndefined();
});

/** What the tutor of another lesson of the course is told first. */
async function nextLesson() {
  const { id, course_id } = lesson.session();
  const next = addLesson(course_id, lesson.lesson.segment_refs, { title: '下一课' });
  return (await switchLesson(id, next.id)).session;
}

test('another lesson knows what he has wished for in his own words, as they stand there now', async () => {
  const guided = { ...begun, action: 'ask_reasoning', reply: '想想看，氧气从哪里来。' };
  lesson.answer('tutor', begun, guided, begun, { ...begun, reply: '**是水，还是二氧化碳？**' }, begun);
  await send('先别按顺序讲。我急用一处：光从哪里来？讲完考我两题。');
  await send('氧气来自水。');
  await send('我觉得来自水，这一半对。别的都不对。');
  await send('这一步我会了，跳过。');
  await send('我猜是二氧化碳。');
  expect(told('【学习者说过】')).toBeUndefined();
  const wish = '- 「水从哪里来」这一课：先别按顺序讲。我急用一处：光从哪里来？讲完考我两题。';
  await nextLesson();
  expect(told('【学习者说过】')!.split('\n').slice(1)).toEqual([wish]);

  await send('讲短一点。');
  await nextLesson();
  const later = '- 「水从哪里来」这一课：讲短一点。';
  expect(told('【学习者说过】')!.split('\n').slice(1)).toEqual([wish, later]);

  const { id } = lesson.session();
  recallMessages(id, null, 0);
  // What is damaged in one class ends no other.
  getDatabase().exec(`UPDATE learning_sessions SET messages = '[null]' WHERE id = ${id}`);
  await nextLesson();
  expect(told('【学习者说过】')).toBeUndefined();
});

test('another lesson knows what he got wrong until he gets it right', async () => {
  lesson.answer('examiner', { flashcards: [question] }, { flashcards: [] });
  lesson.answer('tutor', done, begun);
  await send('继续');
  await handIn('乙');
  const session = await nextLesson();
  expect(told('【学习者答错过】')).toMatch(
    /）\n- 「水从哪里来」这一课：水从哪里来？｜他答：乙｜正确的是：甲$/,
  );

  grade(lesson.session().messages.find(({ quiz }) => quiz)!.quiz!.questions[0]!.card_id, 3);
  await sendMessage(session.id, { answer: '继续' });
  expect(told('【学习者答错过】')).toBeUndefined();
});

test('the tutor has before him what earlier cards say, in the same words through a whole step', async () => {
  const add = (title: string, texts: object) =>
    lesson.engine.node({ title, parent_id: lesson.rootId, ...texts }).id;
  const terminal = add('终端', { content: '终端显示\n文字。' });
  const folder = add('目录', { description: deck({ title: '目录', body: '外壳记住它。' }) });
  const card = { type: 'create', title: '外壳', content: '外壳读入命令。', parent_id: lesson.rootId };
  lesson.answer('tutor', { ...begun, node_proposals: [card] }, done);
  const before = `）\n#${terminal} 终端｜终端显示 文字。\n#${folder} 目录｜目录 外壳记住它。`;
  for (const more of ['$', '$', '\n#\\d+ 外壳｜外壳读入命令。$']) {
    await send('继续');
    expect(told('【卡片摘要】')).toMatch(new RegExp(before + more));
  }
});

test('the whole lesson is gone through once, and the learner is led nowhere while it is told', async () => {
  lesson.answer('tutor', done, done, done, { action: 'recap_segment', reply: '从头说起。' });
  for (let step = 0; step < 3; step++) await send('继续');
  await send('继续', { teachMode: 'guide' });
  expect(instruction()).toMatch(/recap_segment.*还没有弄懂的几处.*落点问题/);
  expect(lesson.asked('tutor').at(-1)!.at(-1)!.content).toBe('【用户最新回答】\n继续');
  await send('继续');
  expect(instruction()).toMatch(/^整节课已经复习过，不再复习一遍/);
});

test('a question about an open quiz is answered before it, and the class goes on when the learner says so', async () => {
  lesson.answer('examiner', { flashcards: [question] });
  lesson.answer('tutor', done, { ...done, reply: '链表是这样的。' });
  await send('继续');
  const { reply, quiz } = await send('第一题的「链表」我还没懂');
  expect([reply!.step, quiz]).toEqual([0, undefined]);
  expect(lesson.session().current_step_index).toBe(1);
  expect(instruction()).toMatch(/^学习者面前是往来记录最后那份还没交的/);
  expect(lesson.asked('tutor').at(-1)!.at(-2)!.content).toMatch(
    /^\[随堂测验\]\n【随堂测验共 1 题，学习者还没交卷】/,
  );

  await handIn('甲');
  expect(lesson.asked('tutor').at(-1)!.at(-2)!.content).toMatch(
    /^\[随堂测验\]\n【随堂测验共 1 题：答对 1 题/,
  );
  expect((await send('继续')).reply!.step).toBe(1);
});

test('a review that has failed is what the next turn is for', async () => {
  lesson.answer('examiner', { flashcards: [question] });
  lesson.answer('tutor', done, begun, '', begun, done);
  await send('继续');
  await send('第一题问的是什么？');
  await expect(handIn('乙')).rejects.toThrow();
  await send('继续');
  expect(told('【用户最新回答】')).toMatch(/\n\n【本回合任务】/);
  expect(lesson.session().messages.at(-1)).toMatchObject({ step: 0 });
  await send('继续');
  expect(told('【用户最新回答】')).toBe('【用户最新回答】\n继续');
});

test('the tutor is told how much of each lesson of the course the learner has attended', async () => {
  addLesson(lesson.lesson.course_id, [], { title: '跳过的课' });
  const attended = () => {
    const lessons = JSON.parse(told('【课程纵览】')!.replace(/^.*\n/, ''));
    return lessons.map((each: Record<string, unknown>) => [each.title, each.attended]);
  };
  lesson.answer('tutor', done);
  await send('继续');
  expect(attended()).toEqual([
    ['水从哪里来', true],
    ['跳过的课', false],
  ]);
  await nextLesson();
  expect(attended()).toEqual([
    ['水从哪里来', '只上了 1/3 步'],
    ['跳过的课', false],
    ['下一课', true],
  ]);
});
