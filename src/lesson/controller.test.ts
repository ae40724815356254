/*
 * Drives whole turns of a class through the controller and checks the session, the map and the
 * requests that come of them. A class is opened anew before each test and closed after it. A test
 * first scripts what the tutor or the examiner will say, then starts the class or sends the
 * learner's words, and then reads the session back. Scripted answers are used up in order and the
 * last one serves for further requests, so a test that needs another behaviour later has to script
 * it anew.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { addLesson } from '../course/course.fixture.ts';
import { lessonPlan, planStep } from '../course/plan/plan.fixture.ts';
import { createAgent } from '../db/agents.ts';
import { deleteLessonRow, getLesson, saveLessonPlan, setLessonPlanStatus } from '../db/course/lessons.ts';
import { getDatabase } from '../db/index.ts';
import { deleteBranches, editNode } from '../db/maps/edits.ts';
import { deleteMindmap, getNode } from '../db/maps/mindmaps.ts';
import { appendMessages, isCarded } from '../db/sessions.ts';
import { dumpDatabase } from '../db/temporaryDatabase.fixture.ts';
import { parseDeck, serializeDeck } from '../shared/deck.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import type { SessionMessage } from '../shared/records/learning.ts';
import { type Class, openClass } from './class.fixture.ts';
import { completeSession, sendMessage, startSession, switchLesson } from './controller.ts';
import { isStepDone } from './progress.ts';
import { createSession } from './sessions.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

/**
 * Asks for the session at the moment of the call, so a test can go on sending after it has changed
 * the class. `more` carries the classmates' questions and their indices.
 */
const send = (answer: string, more = {}) => sendMessage(lesson.session().id, { answer, ...more });
/**
 * Says nothing about `step_completed`, so by itself the verdict `correct` is what moves a begun
 * step on. It does not touch `lesson`, so the tables of `test.each` may call it.
 */
const explain = (more = {}) => ({ action: 'explain', reply: '讲一段。', correctness: 'correct', ...more });
/**
 * Reads `lesson.rootId`, which exists once `beforeEach` has run. Call it inside a test, not in a
 * table of `test.each`, which is built before that.
 */
const card = (title: string, more = {}) => ({
  type: 'create',
  title,
  parent_id: lesson.rootId,
  slides: [{ title: '页', body: '正文', steps: [{ say: `讲${title}。` }] }],
  ...more,
});
/**
 * Stands in the history as the announcement of step 0. With it the step has begun, and the tutor's
 * next reply can complete it; without it a first turn that answers a question leaves the step
 * where it is.
 */
const PREVIEW: SessionMessage = {
  role: 'assistant',
  action: 'preview_segment',
  content: '先看光反应。',
  step: 0,
};
/** The text of the last request that begins with a label. */
const told = (label: string, request = lesson.asked('tutor').at(-1)!) =>
  request.find(({ content }) => content.startsWith(label))?.content ?? '';

test('the first turn opens the class, and going on with it asks nobody', async () => {
  lesson.answer('tutor', { action: 'preview_segment', reply: '先看光反应。' });
  const { id } = lesson.session();
  // Both calls come before the first has finished and must share one turn: `toBe` asks for the
  // very same result, not for an equal one. Two separate turns would open the class twice.
  const [first, again] = await Promise.all([startSession(id), startSession(id)]);
  expect(again).toBe(first);
  expect(first.session.messages).toEqual([]);
  expect(first.reply).toMatchObject({ content: '先看光反应。', action: 'preview_segment' });
  expect(lesson.session().messages).toEqual([
    { role: 'user', content: '开始上课', step: 0 },
    expect.objectContaining({
      step: 0,
      mindmapSnapshot: `- #${lesson.rootId} 光合作用`,
      llmLogId: expect.any(Number),
    }),
  ]);
  expect(told('【会话状态】')).toContain('preview_segment');

  // Counted here so that the end can show that neither going on with an open class nor resuming an
  // ended one sends a request. `reply` is null in both cases, since the class already has its
  // opening.
  const calls = lesson.engine.model.requests.length;
  expect(await startSession(id)).toMatchObject({ reply: null, session: { status: 'active' } });
  completeSession(id);
  const resumed = await startSession(id, { resume: true });
  expect(resumed).toMatchObject({ reply: null, session: { status: 'active', completed_at: null } });
  expect(lesson.engine.model.requests).toHaveLength(calls);
});

// The columns are the verdict, `step_completed`, the learner's words and the step reached from
// step 0. A denial in either of the first two holds the step, also in words such as "不正确" or
// "没有讲完". With no verdict it takes a plain `true` to move on, and an empty answer never does. The
// last two rows tell a real wish to skip, which outweighs `partial`, from words that merely
// contain "学过".
test.each([
  ['correct', true, '懂了', 1],
  ['correct', undefined, '懂了', 1],
  ['correct', false, '懂了', 0],
  ['correct', 'false', '懂了', 0],
  ['partial', true, '懂了', 0],
  [undefined, true, '懂了', 1],
  [undefined, undefined, '懂了', 0],
  ['correct', true, '', 0],
  ['Correct', undefined, '懂了', 1],
  ['完全正确', '已完成', '懂了', 1],
  [true, undefined, '懂了', 1],
  ['N/A', true, '懂了', 1],
  ['不正确', true, '懂了', 0],
  ['correct', '没有讲完', '懂了', 0],
  ['partial', undefined, '我学过英语，物理是零基础', 0],
  ['partial', undefined, '跳过', 1],
])(
  '"%s" with a completed step %s after "%s" leads to step %i',
  async (correctness, completed, answer, step) => {
    appendMessages(lesson.session().id, [PREVIEW]);
    lesson.answer('tutor', explain({ correctness, step_completed: completed }));
    // The classmate's question gives the turn something to answer, even in the row where the
    // learner himself says nothing.
    await send(answer, { classmateQuestions: ['为什么？'], classmateIndices: [] });
    const { current_step_index, messages } = lesson.session();
    expect(current_step_index).toBe(step);
    // The tutor's message bears the mark `stepDone` exactly when the index has moved; the two must
    // not drift apart.
    expect(messages.at(-1)!.stepDone ?? false).toBe(step === 1);
  },
);

// Plain prose brings no verdict, so a step ends with its third reply: the opening and two more for
// step 0, then three for step 1, which gives 0, 1, 1, 1, 2. A skip does not wait for that. Index 3
// is one past the last of the three steps. An explicit `step_completed: false` holds the step even
// against a skip.
test.each([
  ['in words of his own', { action: 'teach', reply: '讲。', correctness: 'Correct' }, '继续', [1, 2, 3]],
  ['in plain prose', '讲一段。', '继续', [0, 1, 1, 1, 2]],
  ['in plain prose', '讲一段。', '跳过', [1, 2, 3]],
  [
    'with one announcement after the other',
    { action: 'preview_segment', reply: '先看。' },
    '跳过',
    [1, 2, 3],
  ],
  ['with an announcement', { action: 'preview_segment', reply: '先看。' }, '我学过一点', [0, 0]],
  ['that the step is not done', explain({ step_completed: false }), '跳过', [0, 0, 0]],
])('a tutor who answers %s leads through the steps (%#)', async (_, answer, words, steps) => {
  lesson.answer('tutor', answer);
  await startSession(lesson.session().id);
  expect(lesson.session().current_step_index).toBe(0);
  const reached: number[] = [];
  while (reached.length < steps.length) {
    await send(words);
    reached.push(lesson.session().current_step_index);
  }
  expect(reached).toEqual(steps);
});

// No announcement is in the history here, unlike in the table above. The tutor claims that the
// step is done, but he has answered a question and not taught the step, so the claim must not
// count.
test('a question before a step begins leaves the step to be taught', async () => {
  lesson.answer('tutor', explain({ step_completed: true }));
  await send('刚才那一点没听懂，再讲一遍好吗？');
  expect(lesson.session().current_step_index).toBe(0);
});

test('whoever knows a step already is taught and asked only the rest of it, also beside a quiz', async () => {
  const question = {
    front: '光来自太阳。',
    back: '是的。',
    question_type: 'true_false',
    correct_answer: '对',
  };
  lesson.answer('examiner', { flashcards: [question] });
  const done = { step_completed: true };
  // Just the first of these answers brings a card, and just the first turn is expected to bring a
  // quiz. The third answer keeps step 2 open, so that the two messages after the loop still belong
  // to it.
  lesson.answer(
    'tutor',
    explain({ ...done, node_proposals: [card('光')] }),
    explain(done),
    explain({ step_completed: false }),
  );
  for (const step of [1, 2]) {
    const { quiz } = await send(`我会了，跳过第 ${step} 段`);
    expect(quiz !== undefined).toBe(step === 1);
    expect(told('【会话状态】')).toContain('这一步是一个里程碑');
    expect(lesson.session().current_step_index).toBe(step);
  }
  // What has begun needs no preview any more.
  await send('学过了');
  await send('继续');
  expect(told('【会话状态】')).toContain('这一步是一个里程碑');
});

// `next_step` counts from 1 and may come as a string: 3 leads to index 2, and 4 to index 3, the
// end of the plan. It counts when the learner speaks of several steps or the whole lesson. A bare
// "跳过" passes over one step whatever number is named, and a number that lies behind, as in the
// last row, does not lead back.
test.each([
  ['这几步我会了，直接讲暗反应', 3, [2, 3]],
  ['前两步我都会', '3', [2, 3]],
  ['这一课我都学过了', 4, [3, 3]],
  ['跳过', 3, [1, 2]],
  ['我会了，跳过', 1, [1, 2]],
])(
  '"%s" with step %s named leads to steps %j, and nobody is asked about them',
  async (words, next, steps) => {
    // An AI has begun the second one in his place.
    appendMessages(lesson.session().id, [PREVIEW, { ...PREVIEW, step: 1 }]);
    lesson.answer('tutor', explain({ step_completed: true, next_step: next }));
    const reached: number[] = [];
    // The second message gets the same scripted answer as the first, so it also shows that the
    // number named once more does not carry the class further than one step.
    for (const said of [words, '跳过']) {
      await send(said);
      reached.push(lesson.session().current_step_index);
    }
    expect(reached).toEqual(steps);
    expect(lesson.asked('examiner')).toEqual([]);
  },
);

describe('the plans of the next lessons', () => {
  // One answer for two kinds of request: it holds a lesson plan and also the fields of a teaching
  // reply, so it does not matter which request comes first.
  const PLAN = explain(lessonPlan([planStep(1)]));
  let next: number;
  const status = () => getLesson(next)!.plan_status;
  const waitMinutes = () => {
    // Finds the timer of three minutes among the recorded calls and runs its callback at once. The
    // class must have been started before; if no such timer was set, the destructuring throws and
    // the test fails.
    const [end] = vi.mocked(setTimeout).mock.calls.find(([, ms]) => ms === 180_000)!;
    end();
  };
  beforeEach(() => {
    // The spy records the calls and still sets real timers, which the pause of 50 ms below relies
    // on. It has to be in place before the class starts.
    vi.spyOn(globalThis, 'setTimeout');
    next = addLesson(lesson.session().course_id, lesson.lesson.segment_refs).id;
    lesson.answer('tutor', PLAN);
  });
  // The stubbed variable and the spy are global and would otherwise reach into the tests that
  // follow.
  afterEach(() => {
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  });

  test.each([
    ['he has his first answer', () => send('继续')],
    ['he has left the class', () => completeSession(lesson.session().id)],
    ['he has been silent for minutes', waitMinutes],
  ])('wait on a computer at home until %s', async (_, happens) => {
    await startSession(lesson.session().id);
    // Gives a plan that is made too early the time to show itself. Without the pause `pending`
    // would be found in any case.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(status()).toBe('pending');
    await happens();
    await eventually(() => expect(status()).toBe('ready'));
  });

  test('are made at once by a service that answers many', async () => {
    // The address alone decides here: nothing is sent and no timer is run after the start, and the
    // plan must still become ready.
    vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', lesson.engine.model.url);
    await startSession(lesson.session().id);
    await eventually(() => expect(status()).toBe('ready'));
  });
});

test('a lesson whose plan has failed gets another when the learner first speaks', async () => {
  const { id } = lesson.lesson;
  lesson.answer('tutor', explain(lessonPlan([planStep(1)])));
  // In the first round the learner has not spoken yet, so the failed plan is made again and
  // becomes ready. In the second he has, and the failure stays.
  for (const status of ['ready', 'failed']) {
    setLessonPlanStatus(id, 'failed');
    await send('继续');
    await eventually(() => expect(getLesson(id)!.plan_status).toBe(status));
  }
});

test('two turns at once lose nothing of each other', async () => {
  // The roles must alternate: the second turn waits for the first. If both read the same history
  // and then wrote, one pair would be lost or the two would mix.
  await Promise.all([send('先问'), send('后问')]);
  expect(lesson.session().messages.map(({ role }) => role)).toEqual([
    'user',
    'assistant',
    'user',
    'assistant',
  ]);
});

test('a turn is stored whole or not at all, and pages hear only of what is stored', async () => {
  const { id } = lesson.session();
  // `action` stands after the spread and replaces `explain`. So one turn adds a card, talks and
  // ends the class, and touches all the tables that are compared below.
  lesson.answer('tutor', {
    ...explain({ node_proposals: [card('光反应')], playbill: ['光反应'] }),
    action: 'complete_session',
  });
  // Lets the write of the messages fail inside the database. Whatever the turn has written by
  // then, such as the new card, has to be rolled back with it.
  getDatabase().exec(`CREATE TRIGGER full BEFORE UPDATE OF messages ON learning_sessions
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  const written = () => {
    const { nodes, edges, learning_sessions, study_log } = dumpDatabase();
    return { nodes, edges, learning_sessions, study_log };
  };
  const before = written();
  await expect(send('下课')).rejects.toThrow('full');
  expect(written()).toEqual(before);
  // Events of tasks may go out while the turn runs. Any other event would tell a page of a change
  // that was never stored.
  expect(lesson.engine.events.filter(({ event }) => !event.startsWith('task:'))).toEqual([]);

  getDatabase().exec('DROP TRIGGER full');
  await send('下课');
  // `toMatchObject` checks the length of an array, so two empty objects mean exactly two messages:
  // the failed attempt has left none behind.
  expect(lesson.session()).toMatchObject({ id, status: 'completed', messages: [{}, {}] });
  expect(lesson.engine.events.map(({ event }) => event)).toContain('mindmap:nodes-changed');
});

test('a class that the tutor has ended stays as it is when the learner ends it again', async () => {
  lesson.answer('tutor', { action: 'complete_session' });
  const { reply, session } = await send('下课');
  expect(reply).toMatchObject({ content: '本节课到此结束。' });
  expect(reply).not.toHaveProperty('step');
  expect(session.status).toBe('completed');
  // Puts in a time that no clock would give now. If ending the class a second time wrote the field
  // again, the value five seconds after the epoch would be gone.
  getDatabase().exec('UPDATE learning_sessions SET completed_at = 5');
  completeSession(session.id);
  expect(lesson.session().completed_at).toBe('1970-01-01T00:00:05.000Z');
  expect(getDatabase().prepare('SELECT lesson_id FROM study_log').pluck().all()).toEqual([lesson.lesson.id]);
  await expect(send('还在吗')).rejects.toThrow('会话已结束');
  await expect(startSession(session.id)).rejects.toThrow('会话已结束');
});

test('cards are made of a class when it ends, and again only when something was said since', async () => {
  const { id } = lesson.session();
  const made = () => lesson.asked('examiner').length;
  await send('继续');
  // Scripted after the first turn, which would otherwise have ended the class already.
  lesson.answer('tutor', { action: 'complete_session' });
  await send('下课');
  await eventually(() => expect(isCarded(lesson.session())).toBe(true));
  await startSession(id, { resume: true });
  completeSession(id);
  expect(made()).toBe(1);
  await startSession(id, { resume: true });
  // Needed because the last scripted answer is still `complete_session`, which would end the class
  // again in place of a normal reply.
  lesson.answer('tutor', explain());
  await send('还有一问');
  completeSession(id);
  await eventually(() => expect(made()).toBe(2));
});

// Here the class is ended, resumed and ended again without waiting for the cards in between. The
// two endings must come to a single request to the examiner.
test('a class that is over again before its cards are made gets them once', async () => {
  const { id } = lesson.session();
  await send('继续');
  completeSession(id);
  await startSession(id, { resume: true });
  completeSession(id);
  await eventually(() => expect(isCarded(lesson.session())).toBe(true));
  expect(lesson.asked('examiner')).toHaveLength(1);
});

test('a map that needs no change stays, and the learner is told so', async () => {
  lesson.answer('tutor', { action: 'propose_node' });
  lesson.answer('examiner', { operations: [] });
  expect((await send('整理一下')).reply!.content).toBe('导图现在的样子就合适，这次没有改动。');
});

// The old page says "吸氧气", the very error that is being mended. The tutor lists the card to be
// played, but playing it would repeat the error, so his reply is heard and the list is dropped.
test.each([
  ['with new pages', {}],
  ['without having read it', { slides: undefined, content: '放氧气' }],
])('a correction is heard itself, and not the old card that it mends %s', async (_, change) => {
  const { id: nodeId } = lesson.engine.node({
    title: '光反应',
    parent_id: lesson.rootId,
    description: serializeDeck([{ title: '页', body: '吸氧气' }]),
  });
  lesson.answer(
    'tutor',
    explain({
      reply: '刚才说反了，是放氧气。',
      node_proposals: [card('', { type: 'update', node_id: nodeId, ...change })],
      playbill: [nodeId],
    }),
  );
  const { reply } = await send('是放氧气吧？');
  expect(reply).toMatchObject({ content: '刚才说反了，是放氧气。', playbackSource: 'reply' });
  expect(reply).not.toHaveProperty('playbill');
});

// "继续" asks nothing, so the cards alone are heard and "讲一段。" is left out. A question is answered
// first, and the cards follow.
test.each([
  ['继续', '**光反应**\n\n讲光反应。'],
  ['什么叫光？', '讲一段。\n\n**光反应**\n\n讲光反应。'],
])(
  'what the tutor says beside a list of cards is heard when it answers somebody: %s',
  async (words, heard) => {
    lesson.answer('tutor', explain({ node_proposals: [card('光反应')], playbill: ['光反应'] }));
    const { reply } = await send(words);
    expect(reply).toMatchObject({ content: heard, playbill: [{}] });
  },
);

// A card without slides has nothing to play, so its summary goes before the narration of the
// others. In the second row the empty reply has the same effect as a list. In the third there is
// no other card and the list names none that exists, so only the reply is heard.
test.each([
  [['光反应'], { playbill: ['光反应'] }, '分为两步。\n\n---\n\n**光反应**\n\n讲光反应。'],
  [['光反应'], { reply: '' }, '分为两步。\n\n---\n\n**光反应**\n\n讲光反应。'],
  [[], { playbill: ['不存在'] }, '讲一段。'],
])('the summary of a card without slides is said beside %j', async (titles, change, heard) => {
  const heading = card('两个阶段', { content: '分为两步。', slides: [] });
  const node_proposals = [heading, ...titles.map((title) => card(title))];
  lesson.answer('tutor', explain({ node_proposals, ...change }));
  expect((await send('继续')).reply!.content).toBe(heard);
});

test('a lecture that the tutor has not read is added to, and one that he has fetched is written anew', async () => {
  const page = (title: string) => ({ title, body: title, steps: [{ say: `讲${title}。` }] });
  const { id } = lesson.engine.node({
    title: '旧卡',
    parent_id: lesson.rootId,
    description: serializeDeck([page('一'), page('二')]),
  });
  const rewrite = explain({
    node_proposals: [{ type: 'update', node_id: id, title: '新名', slides: [page('新')] }],
  });
  const written = () => [
    getNode(id)!.title,
    ...parseDeck(getNode(id)!.description).map(({ title }) => title),
  ];
  // The tutor has seen the card's title but not its pages. His page is therefore put after the two
  // old ones, and the title stays as it was; replacing them would lose text that he never read.
  lesson.answer('tutor', rewrite);
  await send('改一下');
  expect(written()).toEqual(['旧卡', '一', '二', '新']);
  // Now he fetches the card first and sends the same rewrite within the same turn. With the pages
  // before him he may replace both title and lecture.
  lesson.answer('tutor', explain({ load_nodes: [id] }), rewrite);
  await send('改一下');
  expect(written()).toEqual(['新名', '新']);
});

// The card cannot be put on any map, so there is nothing to play. Its narration becomes the reply
// itself, or the learner would hear nothing.
test('the words of cards that have no map any more are still heard', async () => {
  deleteMindmap(lesson.session().mindmap_id!);
  lesson.answer('tutor', explain({ reply: '', node_proposals: [card('光反应')], playbill: ['光反应'] }));
  expect((await send('继续')).reply).toMatchObject({ content: '讲光反应。', playbackSource: 'reply' });
});

test('each lesson has its own class, which is gone on with while it is open', async () => {
  const { id, course_id } = lesson.session();
  const next = addLesson(course_id, lesson.lesson.segment_refs);
  saveLessonPlan(next.id, lesson.lesson.lesson_plan!);
  const { session, reply } = await switchLesson(id, next.id);
  expect([session.current_lesson_id, reply?.content]).toEqual([next.id, '讲一段。']);
  expect(await switchLesson(id, next.id)).toMatchObject({ reply: null, session: { id: session.id } });
  await expect(switchLesson(id, 99)).rejects.toThrow('目标课不存在');

  // The class that was open on the deleted lesson moves on to the one that is left. When that is
  // gone too, the next message ends the class with a notice instead of failing.
  deleteLessonRow(lesson.lesson.id);
  await send('继续');
  expect(lesson.session().current_lesson_id).toBe(next.id);
  deleteLessonRow(next.id);
  expect((await send('继续')).reply!.content).toMatch(/^这门课还没有课。/);
  expect(lesson.session().status).toBe('completed');
});

test('a class whose lesson is deleted begins the next one with its plan, from the first step', async () => {
  const done = explain({ step_completed: true });
  lesson.answer('tutor', { action: 'preview_segment', reply: '第一步。' }, done);
  // The three turns announce step 0, complete it and complete step 1, which leaves the index at 2.
  for (const answer of ['开始', '继续', '继续']) await send(answer);
  const { course_id, messages, current_step_index } = lesson.session();
  expect(current_step_index).toBe(2);
  const next = addLesson(course_id, []);
  saveLessonPlan(next.id, lesson.lesson.lesson_plan!);
  deleteLessonRow(lesson.lesson.id);

  await send('继续');
  // The new lesson has the same plan, so an index carried over would read as step 3 of 3. The old
  // words must not reach the tutor, though they stay in the stored session.
  expect(told('【会话状态】')).toContain('第 1/3 步');
  expect(JSON.stringify(lesson.asked('tutor').at(-1))).not.toContain('第一步。');
  const now = lesson.session();
  expect(now.messages.map(({ content }) => content)).toEqual([
    ...messages.map(({ content }) => content),
    '继续',
    '讲一段。',
  ]);
  // The old lesson's step 1 was completed and its mark is still among the messages. It must not
  // count for the step with the same number in the new lesson.
  expect([now.current_lesson_id, isStepDone(now.messages, 1)]).toEqual([next.id, false]);
});

describe('what the tutor reads', () => {
  test('begins with the agent’s persona, and tells how much of a long text is left out', async () => {
    const { id: agentId } = createAgent({ name: '严师', persona: '你是一位严谨的老师', voice: '' });
    const { course_id, mindmap_id } = lesson.session();
    const [segment] = lesson.lesson.segment_refs;
    getDatabase()
      .prepare('UPDATE learning_segments SET source_text = ? WHERE id = ?')
      .run('长'.repeat(80_000), segment!.segment_id);
    // The persona hangs on the session, so this test opens one of its own and sends to it directly
    // instead of through `send`.
    const { id } = createSession(course_id, mindmap_id, lesson.lesson.id, agentId);
    await sendMessage(id, { answer: '继续' });
    const [rules] = lesson.engine.model.requests.at(-1)!.body.messages;
    expect(rules!.content).toMatch(/^你是一位严谨的老师\n\n# 一、这一回合的职责边界/);
    expect(told('【本课原文】')).toMatch(/长\n\n（原文共 \d{5} 字，这里只放了前 50000 字。.*search_kb.*）$/);
  });

  test.each([
    ['removed', (mindmapId: number, nodeId: number) => deleteBranches(mindmapId, [nodeId])],
    ['renamed', (_: number, nodeId: number) => editNode({ id: nodeId, title: '别名' })],
  ])('is the map of the step’s beginning with his changes since, until a card is %s', async (_, change) => {
    lesson.answer(
      'tutor',
      explain({ step_completed: false, node_proposals: [card('光反应')], playbill: ['光反应'] }),
      explain({ step_completed: false }),
    );
    // The step stays open, so both turns share one transcript. The snapshot holds the root alone,
    // hence one node, and the change after it adds the second. Together they match the two cards
    // on the map, and the snapshot can be sent again.
    const { appliedNodeChanges } = await send('开始');
    await send('继续');
    expect(told('【思维导图全貌】')).toMatch(/快照.*共 1 个节点/);
    expect(told('[explain]')).toMatch(/\n\n【思维导图变更】.*\n\+ #\d+「光反应」新增/);
    // Now the count or a title no longer agrees: after the removal two cards are told of and one
    // is there; after the renaming the map says "别名" and not "光反应". The tutor then gets the map as
    // it is, without the changes.
    change(lesson.session().mindmap_id!, appliedNodeChanges[0]!.nodeId);
    await send('再讲一遍');
    expect(told('【思维导图全貌】')).not.toContain('快照');
    expect(told('[explain]')).not.toContain('【思维导图变更】');
  });

  test('leaves out questions that nobody asked aloud, and other steps', async () => {
    const said: SessionMessage[] = [
      { role: 'buddy', content: '没问', asked: false },
      { role: 'buddy', content: '问过', asked: true },
      { role: 'buddy', content: '现在问' },
      { role: 'assistant', content: '别的步骤', step: 2 },
      { role: 'assistant', content: '卷子', action: 'quiz' },
      { role: 'user', content: '继续' },
    ];
    appendMessages(lesson.session().id, said);
    // The index counts in the stored messages, so 2 is "现在问". That question goes into the block of
    // the turn and not into the transcript as well. The stored "继续" at the end equals the new
    // answer and is left out, or the tutor would read it twice.
    await send('继续', { classmateIndices: [2], classmateQuestions: ['现在问'] });
    const transcript = lesson.asked('tutor')[0]!.slice(-3);
    expect(transcript.map(({ role, content }) => [role, content.split('\n')[0]])).toEqual([
      ['user', '[同学]'],
      ['user', '[随堂测验]'],
      ['user', '【同学的提问】'],
    ]);
    expect(transcript[2]!.content).toMatch(/\n现在问\n\n【用户最新回答】\n继续$/);
    expect(lesson.session().messages[2]!.asked).toBe(true);
  });
});

describe('a tutor who asks for material', () => {
  test('gets it eight times at most, and is told so', async () => {
    // The searches differ on purpose, since one that repeats itself ends the fetching sooner. Nine
    // requests are the first one and one after each of eight fetches; the ninth says that no more
    // will come.
    const queries = Array.from({ length: 9 }, (_, round) => `水的光解 ${round}`);
    lesson.answer('tutor', ...queries.map((search_kb) => explain({ search_kb, reply: '还要' })));
    expect((await send('继续')).reply!.content).toBe('还要');
    expect(lesson.asked('tutor')).toHaveLength(9);
    const isLast = lesson
      .asked('tutor')
      .map((request) => told('（这一段是系统', request).includes('不再请求'));
    expect(isLast).toEqual([...Array(8).fill(false), true]);
  });

  test('gets a card once, also by a quoted id, and then answers with what he has', async () => {
    lesson.answer('tutor', explain({ load_nodes: [`${lesson.rootId}`], reply: '还要' }));
    await send('继续');
    const requests = lesson.asked('tutor');
    // Splitting at the card's heading gives one part when it is absent and two when it stands
    // there once. A card fetched twice would give three.
    expect(
      requests.map((request) => told('（这一段是系统', request).split(`【#${lesson.rootId} `).length),
    ).toEqual([1, 2, 2]);
    expect(told('（这一段是系统')).toContain('不再请求');
  });

  // The repeated search comes with the second answer. If that has a reply, it is taken and two
  // requests suffice; if it is empty, a third request has to bring the words.
  test.each([
    ['with his answer', '水被分解。', 2],
    ['before he answers', '', 3],
  ])('gets nothing new by the same search, %s', async (_, reply, requests) => {
    const search = explain({ search_kb: '水的光解', reply });
    lesson.answer('tutor', search, search, explain({ reply: '水被分解。' }));
    expect((await send('继续')).reply!.content).toBe('水被分解。');
    expect(lesson.asked('tutor')).toHaveLength(requests);
  });

  test('is not asked again for the page that he has before him', async () => {
    // Page 1 with ten entries is what he gets anyway, and an empty list and a blank search ask for
    // nothing. Such fields must not cost another request.
    lesson.answer('tutor', explain({ load_page: 1, load_page_size: 10, load_nodes: [], search_kb: ' ' }));
    await send('继续');
    expect(lesson.asked('tutor')).toHaveLength(1);
  });
});

describe('a reply that lacks something', () => {
  test('gets its structure mended by a request of its own', async () => {
    const broken = '{"action":"explain","reply":"甲"},"reason":"乙"}';
    lesson.answer('tutor', broken);
    // Keeps the scripted behaviour before it is replaced, so that the new function can pass on to
    // it whatever is not the request for mending.
    const { answer } = lesson.engine.model;
    lesson.engine.model.answer = (prompt, request) =>
      prompt === broken ? '{"action":"explain","reply":"甲","reason":"乙"}' : answer(prompt, request);
    expect((await send('继续')).reply!.content).toBe('甲');
    expect(lesson.engine.model.requests).toHaveLength(2);
  });

  test('is asked for the missing narration and for parents that exist, and keeps all else', async () => {
    const mute = card('光反应', {
      parent_id: 999,
      slides: [{ title: '页', body: '正文', steps: [{ say: ' ' }] }],
    });
    lesson.engine.node({ title: '别的', parent_id: lesson.rootId });
    // The first answer lacks narration and has a parent that does not exist. The second mends the
    // narration only, and the third the parent only. The list of cards comes from the second and
    // must survive the third.
    lesson.answer(
      'tutor',
      explain({ reply: '', node_proposals: [mute] }),
      explain({ reply: '', node_proposals: [card('光反应', { parent_id: 999 })], playbill: ['光反应'] }),
      { node_proposals: [card('光反应')] },
    );
    const { reply, appliedNodeChanges } = await send('继续');
    expect(lesson.asked('tutor').map((request) => request.at(-1)!.content.slice(0, 9))).toEqual([
      '【用户最新回答】\n',
      '上一份输出里，有幻',
      '【上一轮 node',
    ]);
    expect(reply).toMatchObject({
      content: '**光反应**\n\n讲光反应。',
      playbill: [{ nodeRef: appliedNodeChanges[0]!.nodeId }],
    });
  });

  // The same failure answers both further requests. The page's body is then read out in place of
  // the missing narration, and the card goes under the root in place of the unknown parent.
  test.each([
    ['nothing', ''],
    ['an apology', '抱歉，我没有明白。'],
  ])('is taught from all the same when asking again brings %s', async (_, failure) => {
    lesson.engine.node({ title: '别的', parent_id: lesson.rootId });
    const slides = [{ title: '页', body: '叶片里有叶绿体。', steps: [] }];
    lesson.answer(
      'tutor',
      explain({ reply: '', node_proposals: [card('光反应', { parent_id: 999, slides })] }),
      failure,
    );
    const { reply, appliedNodeChanges } = await send('继续');
    expect(reply!.content).toBe('**光反应**\n\n叶片里有叶绿体。');
    expect(appliedNodeChanges).toMatchObject([{ undo: { createdNode: { parent_id: lesson.rootId } } }]);
  });

  test.each([
    ['prose', '光合作用需要光。', '光合作用需要光。'],
    ['nothing to say', { action: 'explain', reply: ' ' }, null],
  ])('may be %s', async (_, answer, content) => {
    lesson.answer('tutor', answer);
    if (content) expect((await send('继续')).reply!.content).toBe(content);
    else {
      await expect(send('继续')).rejects.toThrow('教学回合返回空结果');
      // The learner's own message is not stored either, so he can send it again without its
      // standing there twice.
      expect(lesson.session().messages).toEqual([]);
    }
  });
});
