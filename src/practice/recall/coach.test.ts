import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type Engine, startEngine } from '../../ai/engine.fixture.ts';
import { addChild } from '../../db/maps/edits.ts';
import { getNode } from '../../db/maps/mindmaps.ts';
import { listRecallAttempts } from '../../db/practice/recallAttempts.ts';
import {
  getRecallSchedule,
  listDueRecalls,
  listRecallStatus,
  saveRecallSchedule,
} from '../../db/practice/recallSchedules.ts';
import { getRecall } from '../../db/practice/recallSessions.ts';
import { deleteProvider, listProviders } from '../../db/providers.ts';
import { dumpDatabase } from '../../db/temporaryDatabase.fixture.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { abandonRecall, answerRecall, finishRecall, openRecall, readRecall } from './coach.ts';
import { coachReply } from './coachReply.fixture.ts';

let engine: Engine;
let node: MindmapNode;
/** The ids of 水的光解 and 色素, the children of the node. */
let water: number;
let pigments: number;
const SCOPE = () => `n${node.id}`;

beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  node = engine.node({
    title: '光反应',
    content: '发生在类囊体膜上。产物是 ATP 和 NADPH！',
  });
  const add = (title: string, content = '') => addChild(node.id, { title, content }).nodes[0]!.id;
  water = add('水的光解', '水分解成氧气。');
  pigments = add('色素');
  addChild(pigments, { title: '叶绿素' });
  addChild(pigments, { title: '类胡萝卜素' });
});
afterEach(async () => {
  vi.useRealTimers();
  await engine.close();
});

const asked = () => engine.model.requests.map(({ body }) => JSON.parse(body.messages.at(-1)!.content));
const scores = () => [node.id, water, pigments].map((id) => getNode(id)!.recall_score);

it('asks for the sentences of the node and for its children, and judges what it hears', async () => {
  const { session_id, points, knowledge, turns, resumed } = openRecall(node.id, null);
  expect(points.map(({ id, text, hint }) => [id, text, hint])).toEqual([
    ['s0', '发生在类囊体膜上。', undefined],
    ['s1', '产物是 ATP 和 NADPH！', undefined],
    [`c${water}`, '水的光解', '水分解成氧气。'],
    [`c${pigments}`, '色素', '叶绿素、类胡萝卜素'],
  ]);
  expect(knowledge.map(({ id, parts }) => [id, parts])).toEqual([
    [SCOPE(), ['s0', 's1']],
    [`n${water}`, [`c${water}`]],
    [`n${pigments}`, [`c${pigments}`]],
  ]);
  expect(resumed).toBe(false);
  expect(turns).toMatchObject([
    {
      question:
        '这次你需要回想 3 个知识点，包括「光反应」的内容本身，以及它下面的 2 个子节点。先尝试说说「光反应」讲了什么。',
    },
  ]);

  engine.model.answer = () => coachReply({ lit: ['s0', 's9'], mastered: [SCOPE(), SCOPE()] });
  const progress = await answerRecall(session_id, ' 在膜上 ');
  expect(progress).toMatchObject({
    new_lit: [{ id: 's0' }, { id: 's1' }],
    new_settled: [{ id: SCOPE(), score: 10, source: 'him' }],
    done: false,
  });
  expect(asked()[0]).toMatchObject({
    node: { title: '光反应', path: [] },
    children: [{ title: '水的光解' }, { title: '色素', content: '叶绿素、类胡萝卜素' }],
    turn: 2,
    answer: '在膜上',
    history: [{ from: 'you' }],
  });
  expect(scores()).toEqual([10, null, null]);
  expect(engine.events.filter(({ event }) => event === 'mindmap:nodes-changed')).toMatchObject([
    { payload: { change: { nodes: [{ id: node.id, after: { recall_score: 10 } }] } } },
  ]);
  expect(openRecall(node.id, null)).toMatchObject({ session_id, resumed: true, lit: ['s0', 's1'] });
});

describe('a reply', () => {
  it('counts only for what is known, and for each once', async () => {
    const { session_id } = openRecall(node.id, null);
    const child = `n${water}`;
    engine.model.answer = () =>
      coachReply({
        mastered: [child, 'n999', 7],
        given_up: [
          { id: child, score: 2, ok: '', gap: '' },
          { id: SCOPE(), score: 11, ok: '', gap: '' },
          { id: SCOPE(), score: '', ok: '', gap: '' },
          { id: `n${pigments}`, score: 7.5, ok: '', gap: '' },
          { id: `n${pigments}`, score: '4', ok: ' 说了一半 ', gap: '还差叶绿素' },
        ],
        wrong: [
          { said: '在基质里', correct: '在膜上', point: 'n999' },
          { said: ' ', correct: '在膜上', point: '' },
        ],
      });
    const { new_settled, wrong } = await answerRecall(session_id, '……');
    expect(new_settled.map(({ id, score, source, ok }) => [id, score, source, ok])).toEqual([
      [child, 10, 'him', ''],
      [`n${pigments}`, 4, 'ai', '说了一半'],
    ]);
    expect(wrong).toEqual([{ said: '在基质里', correct: '在膜上', point: '' }]);
    expect((await answerRecall(session_id, '再来')).new_settled).toEqual([]);
    expect(asked()[1].history.slice(1)).toEqual([
      { from: 'him', text: '……' },
      { from: 'you', text: '对。' },
      { from: 'you', text: '还有呢？' },
    ]);
  });

  it('in prose counts for nothing', async () => {
    const { session_id } = openRecall(node.id, null);
    engine.model.answer = () => '抱歉，我不能回答。';
    await expect(answerRecall(session_id, '光')).rejects.toThrow('回想引导返回空结果');
    await expect(finishRecall(session_id)).rejects.toThrow('回想引导返回空结果');
    expect(getRecall(session_id)).toMatchObject({ status: 'running', turns: [{ answer: '' }] });
    expect(listRecallStatus(node.mindmap_id)).toEqual([]);
  });
});

describe('while the coach is thinking', () => {
  it('two answers on one point count as one', async () => {
    const { session_id } = openRecall(node.id, null);
    engine.model.answer = () => coachReply({ mastered: [SCOPE()] });
    const [first, second] = await Promise.all([
      answerRecall(session_id, '甲'),
      answerRecall(session_id, '乙'),
    ]);
    expect([...first!.new_settled, ...second!.new_settled]).toHaveLength(1);
    expect(
      getRecall(session_id)!
        .turns.map(({ answer }) => answer)
        .sort(),
    ).toEqual(['', '乙', '甲']);
    expect(getRecallSchedule(node.id).repetitions).toBe(1);
  });

  it('two devices that end the recall get the same end, also when more was said in between', async () => {
    const { session_id } = openRecall(node.id, null);
    let tell = () => {};
    const answered = new Promise<void>((resolve) => {
      tell = resolve;
    });
    engine.model.answer = async (_, request) => {
      if (JSON.stringify(request).includes('剩下的你直接告诉我吧')) await answered;
      return coachReply({ mastered: [SCOPE()] });
    };
    const first = finishRecall(session_id);
    await answerRecall(session_id, '光');
    const second = finishRecall(session_id);
    tell();
    expect(await second).toEqual(await first);
  });

  it('a recall that was given up stays as it was left', async () => {
    const { session_id } = openRecall(node.id, null);
    engine.model.answer = () => {
      abandonRecall(session_id);
      return coachReply({ mastered: [SCOPE()] });
    };
    await expect(answerRecall(session_id, '光')).rejects.toThrow('这一场回想已经收口了');
    expect(scores()).toEqual([null, null, null]);
    expect(openRecall(node.id, null)).toMatchObject({ resumed: false, settled: [] });
  });
});

it('counts for nothing when it is dropped, but for what was graded again since', async () => {
  const drop = async (session_id: number) => {
    engine.model.answer = () => coachReply({ mastered: [SCOPE(), `n${water}`, `n${pigments}`] });
    await answerRecall(session_id, '都在这里');
    engine.events.length = 0;
    abandonRecall(session_id);
  };
  saveRecallSchedule(water, { ...getRecallSchedule(water), state: 2, repetitions: 3, next_review: 1000 });
  const before = dumpDatabase().node_recalls;
  await drop(openRecall(node.id, null).session_id);
  expect(dumpDatabase()).toMatchObject({ node_recalls: before, recall_scores: [] });
  expect(scores()).toEqual([null, null, null]);
  expect(engine.events).toMatchObject([
    {
      event: 'mindmap:nodes-changed',
      payload: { change: { nodes: [{}, {}, { after: { recall_score: null } }] } },
    },
  ]);

  const { session_id } = openRecall(node.id, null);
  engine.model.answer = () => coachReply({ mastered: [`n${water}`] });
  await answerRecall(session_id, '水');
  engine.model.answer = () => coachReply({ given_up: [{ id: `n${water}`, score: 4 }] });
  await answerRecall(openRecall(water, null).session_id, '想不起来');
  abandonRecall(session_id);
  expect(scores()).toEqual([null, 4, null]);
  expect(getRecallSchedule(water).repetitions).toBe(5);
});

describe('one that was left', () => {
  const NOON = new Date(2026, 0, 5, 12).getTime();
  const HOUR = 3_600_000;
  const leave = async (reply: object) => {
    vi.useFakeTimers({ toFake: ['Date'], now: NOON });
    const { session_id } = openRecall(node.id, null);
    engine.model.answer = () => coachReply(reply);
    await answerRecall(session_id, '光');
  };

  it('is gone on with on the same day, and begins anew when the node is due again later', async () => {
    await leave({ given_up: [{ id: SCOPE(), score: 2 }] });
    vi.setSystemTime(NOON + 11 * HOUR);
    expect(listDueRecalls(10, node.id)).toHaveLength(1);
    expect(openRecall(node.id, null)).toMatchObject({ resumed: true, turns: [{}, { answer: '光' }] });

    vi.setSystemTime(NOON + 11 * 24 * HOUR);
    const { session_id, resumed, turns, settled } = openRecall(node.id, null);
    expect([resumed, turns.length, settled]).toEqual([false, 1, []]);
    expect(scores()).toEqual([2, null, null]);
    engine.model.answer = () => coachReply({ mastered: [SCOPE()] });
    await answerRecall(session_id, '光');
    expect(listDueRecalls(10, node.id)).toEqual([]);
    expect(openRecall(node.id, null)).toMatchObject({ session_id, resumed: true });
  });

  it('is gone on with while the node itself is still to be told, and at midnight', async () => {
    await leave({ mastered: [`n${water}`] });
    vi.setSystemTime(NOON + 11 * 24 * HOUR);
    const { session_id, resumed } = openRecall(node.id, null);
    expect(resumed).toBe(true);
    vi.setSystemTime(NOON + (11 * 24 + 11.9) * HOUR);
    engine.model.answer = () => coachReply({ given_up: [{ id: SCOPE(), score: 2 }] });
    await answerRecall(session_id, '光');
    vi.setSystemTime(NOON + (11 * 24 + 12.4) * HOUR);
    expect(listDueRecalls(10, node.id)).toHaveLength(1);
    expect(openRecall(node.id, null).resumed).toBe(true);
  });
});

it('can be read while the coach is thinking, and when it has ended', async () => {
  const { session_id } = openRecall(node.id, null);
  let asked: unknown;
  engine.model.answer = () => {
    asked = readRecall(session_id)!.asked;
    return coachReply({
      mastered: [SCOPE()],
      given_up: [
        { id: `n${water}`, score: 2 },
        { id: `n${pigments}`, score: 2 },
      ],
    });
  };
  await answerRecall(session_id, ' 光 ');
  expect(asked).toBe('光');
  expect(readRecall(session_id)).toMatchObject({ asked: null, grade: null, turns: [{}, { answer: '光' }] });
  const { grade } = await finishRecall(session_id);
  expect(grade).toMatchObject({ score: 10, rating: 4 });
  expect(readRecall(session_id)!.grade).toEqual(grade);
  const next = openRecall(node.id, null).session_id;
  abandonRecall(next);
  expect(readRecall(next)).toBeNull();
});

describe('the end', () => {
  it('tells what is open, and grades by the node itself', async () => {
    const { session_id } = openRecall(node.id, null);
    engine.model.answer = () =>
      coachReply({
        mastered: [`n${water}`],
        wrong: [{ said: '水变成氢气', correct: '水分解成氧气', point: `n${water}` }],
      });
    await answerRecall(session_id, '水');
    engine.model.answer = () =>
      coachReply({
        question: '不该再问',
        lit: ['s0'],
        given_up: [SCOPE(), `n${pigments}`].map((id) => ({ id, score: 4, ok: '一点', gap: '其余' })),
      });
    const { grade, settled } = await finishRecall(session_id);
    expect(asked().at(-1).answer).toBe('这些我不想了，剩下的你直接告诉我吧');
    expect(settled).toHaveLength(2);
    expect(grade).toMatchObject({
      rating: 2,
      next_review: getRecallSchedule(node.id).next_review,
      content: { recalled: ['发生在类囊体膜上。'], missed: ['产物是 ATP 和 NADPH！'], wrong: [] },
      children: {
        recalled: ['水的光解'],
        missed: ['色素'],
        wrong: [{ said: '水变成氢气', correct: '水分解成氧气' }],
      },
    });
    expect(getRecallSchedule(node.id).repetitions).toBe(1);
    expect(listRecallAttempts(node.id, 20)).toMatchObject([
      { rating: 2, title: '光反应', answer: expect.stringMatching(/^问：这次.*\n答：水\n问：还有呢？$/) },
    ]);
    await expect(finishRecall(session_id)).rejects.toThrow('这一场回想已经收口了');
  });

  it('needs no coach when all is said, and none to grade a node without a text', async () => {
    const parent = engine.node({ title: '色素：吸收光的分子', content: ' ' });
    const child = addChild(parent.id, { title: '叶绿素' }).nodes[0]!.id;
    const { session_id, turns } = openRecall(parent.id, null);
    expect(turns[0]!.question).toBe(
      '这次你需要回想 1 个知识点，都是「色素」下面挂着的子节点。先挑一条说说你记得的。',
    );
    engine.model.answer = () => coachReply({ mastered: [`n${child}`], question: '' });
    expect(await answerRecall(session_id, '叶绿素')).toMatchObject({ done: true });
    for (const { id } of listProviders()) deleteProvider(id);
    const { grade } = await finishRecall(session_id);
    expect(engine.model.requests).toHaveLength(1);
    expect(grade.rating).toBe(4);
    expect(listRecallStatus(parent.mindmap_id).map(({ node_id }) => node_id)).toEqual([parent.id, child]);
  });
});

it('lists what is due, never reviewed first, and passes over deleted nodes', () => {
  const due = (id: number, next_review: number | null) =>
    saveRecallSchedule(id, { ...getRecallSchedule(id), next_review });
  due(water, 1000);
  due(node.id, null);
  due(pigments, Date.now());
  due(999, 1000);
  expect(listDueRecalls(10).map(({ title, parent_title }) => [title, parent_title])).toEqual([
    ['光反应', ''],
    ['水的光解', '光反应'],
  ]);
  expect(listDueRecalls(10, water)).toMatchObject([
    { node_id: water, attempts: 0, last_rating: null, mindmap_title: '光合作用' },
  ]);
});
