import { afterEach, beforeEach, expect, it } from 'vitest';
import { deck, type Engine, startEngine } from '../ai/engine.fixture.ts';
import { insertFlashcard } from '../db/cards/flashcards.ts';
import { createMindmap, deleteMindmap, getNode, listOutline } from '../db/maps/mindmaps.ts';
import { listModelSteps } from '../db/maps/modelSteps.ts';
import { takeBack } from '../db/maps/takeBack.ts';
import { insertSession } from '../db/sessions.ts';
import { parseDeck } from '../shared/deck.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import { syncMindmap } from './filing.ts';
import { ask } from './questions.ts';

const ROUND = 1_735_000_000_000;
let engine: Engine;
let root: MindmapNode;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  root = engine.node({ title: '光合作用', node_type: 'root' });
  files('');
});
afterEach(() => engine.close());

const question = ({ id }: MindmapNode, text = '为什么？') =>
  ask({ node_id: id, round_id: ROUND, question: text });
/** The model answers every question, and files as the test says. */
const files = (...answers: unknown[]) => {
  engine.model.answer = (prompt) => {
    if (!prompt.startsWith('{"chat_threads"')) return { answer: '因为有水。' };
    const next = answers.length > 1 ? answers.shift() : answers[0];
    return typeof next === 'function' ? next() : next;
  };
};
const filings = () =>
  engine.model.requests
    .map(({ body }) => body.messages.at(-1)!.content)
    .filter((prompt) => prompt.startsWith('{"chat_threads"'));
const firstQuestion = (filing: string) =>
  JSON.parse(filing.split('\n')[0]!).chat_threads[0].messages[0].content;
const changed = () => engine.events.filter(({ event }) => event === 'mindmap:nodes-changed');
const create = (title: string) => ({ type: 'create', title, parent_id: root.id });

it('adds pages to a card behind those that it has', async () => {
  const pages = ['甲', '乙', '丙'].map((body) => ({ body, steps: [{ say: `讲${body}。` }] }));
  const node = engine.node({ title: '光反应', parent_id: root.id, description: deck(...pages) });
  files({
    reply: '补了一页。',
    node_proposals: [
      { type: 'update', node_id: node.id, description: '补充：水是电子的来源。' },
      { type: 'update', node_id: node.id, slides: [{ body: '整页重写' }] },
      { type: 'move', node_id: root.id, parent_id: node.id },
    ],
  });
  await question(node);
  const before = parseDeck(node.description);
  expect(await syncMindmap(ROUND)).toMatchObject({
    results: [
      {
        mindmap_title: '光合作用',
        reply: '补了一页。',
        counts: { create: 0, update: 2, move: 0 },
        changes: [{ node_id: node.id, type: 'update', title: '光反应' }],
      },
    ],
  });
  const after = parseDeck(getNode(node.id)!.description);
  expect(after.slice(0, 3)).toEqual(before);
  expect(after.slice(3)).toMatchObject([{ body: '补充：水是电子的来源。' }, { body: '整页重写' }]);
  expect(changed()).toHaveLength(1);
  expect(await syncMindmap(ROUND)).toEqual({ results: [], skipped: [], no_new_threads: true });
});

it('shows more of the map when asked, four times at most, and leaves open what is not decided', async () => {
  const branch = engine.node({ title: '甲', parent_id: root.id });
  let below = branch;
  for (const title of ['乙', '丙', '丁', '戊', '己', '庚', '辛', '壬', '癸'])
    below = engine.node({ title, parent_id: below.id });
  await question(branch);
  const wants = ['丁', ' 己 ', '辛', '癸'].map((title) => ({
    reply: '再看',
    load_nodes: [title],
    node_proposals: [],
  }));
  files(...wants);
  expect((await syncMindmap(ROUND)).results).toMatchObject([{ changes: [], filed: false }]);
  expect(filings().map((prompt) => prompt.includes('这是最后一轮'))).toEqual([false, false, false, true]);
  expect(filings()[0]).toContain('共 11 个节点，未披露 7 个');
  expect(filings()[3]).toContain(' 辛 ★');
  // With what stands on the cards that were asked for.
  expect(filings()[1]).toMatch(/【节点详细信息】\n【#\d+ 丁】/);

  files('没什么可整理的。');
  await expect(syncMindmap(ROUND)).rejects.toThrow('导图整理返回空结果');
  files({ reply: '都有了。', node_proposals: [] });
  expect((await syncMindmap(ROUND)).results).toMatchObject([{ filed: true }]);
  expect((await syncMindmap(ROUND)).no_new_threads).toBe(true);
});

it('lets the model look at the very node that was talked about', async () => {
  files(
    { reply: '', load_nodes: [root.id], node_proposals: [] },
    { reply: '', node_proposals: [create('甲')] },
  );
  await question(root);
  expect((await syncMindmap(ROUND)).results).toMatchObject([{ counts: { create: 1 }, filed: true }]);
  expect(filings()[1]).toContain(`【节点详细信息】\n【#${root.id} 光合作用】`);
});

it('files nothing when not one change could be made, and does it the next time', async () => {
  const node = engine.node({ title: '光反应', parent_id: root.id });
  await question(node);
  const update = (node_id: unknown) => ({
    reply: '',
    node_proposals: [{ type: 'update', node_id, title: '光反应', description: '水是电子的来源。' }],
  });
  const unread = [{ node_proposals: [{ type: 'add', title: '水' }] }, { reply: '都记下了。' }];
  for (const lost of [update(999), ...unread]) {
    files(lost);
    await expect(syncMindmap(ROUND)).rejects.toThrow('没有一处能落到图上');
  }
  files(update(`${node.id}`));
  expect((await syncMindmap(ROUND)).results).toMatchObject([{ counts: { update: 1 }, filed: true }]);
});

it('passes over a question whose map is gone', async () => {
  const { id: mindmap_id } = createMindmap({ title: '旧图' });
  const place = { current_lesson_id: null, current_segment_id: null, agent_id: null };
  const { id: session_id } = insertSession({ course_id: 1, mindmap_id, ...place });
  const card = {
    front: '氧气来自水',
    back: '同位素',
    correct_answer: '对',
    question_type: 'true_false',
  } as const;
  const { id: card_id } = insertFlashcard({ ...card, session_id });
  await ask({ card_id, round_id: ROUND, question: '为什么？' });
  deleteMindmap(mindmap_id);
  expect(await syncMindmap(ROUND)).toMatchObject({ results: [], skipped: [{ card_id }] });
  expect(filings()).toEqual([]);
});

it('a question that is asked meanwhile waits for the next time', async () => {
  await question(root, '早');
  files(
    async () => {
      await question(root, '晚');
      return { reply: '', node_proposals: [] };
    },
    { reply: '', node_proposals: [] },
  );
  await syncMindmap(ROUND);
  await syncMindmap(ROUND);
  expect(filings().map(firstQuestion)).toEqual(['早', '晚']);
});

it('a map is done when the next one fails, and each is told what has become of it', async () => {
  const other = createMindmap({ title: '呼吸' });
  const away = engine.node({ mindmap_id: other.id, title: '线粒体' });
  await question(root);
  await question(away);
  files({ reply: '', node_proposals: [create('甲')] }, '');
  const { results } = await syncMindmap(ROUND);
  expect(results).toMatchObject([
    { mindmap_title: '光合作用', counts: { create: 1 }, filed: true, failure: '' },
    { mindmap_title: '呼吸', changes: [], filed: false, failure: '导图整理返回空结果' },
  ]);
  expect(changed().map(({ payload }) => payload)).toMatchObject([{ mindmap_id: root.mindmap_id }]);

  await expect(syncMindmap(ROUND)).rejects.toThrow('导图整理返回空结果');
  files({ reply: '', node_proposals: [] });
  expect((await syncMindmap(ROUND)).results.map(({ mindmap_id }) => mindmap_id)).toEqual([other.id]);
  expect(listOutline(root.mindmap_id).map(({ title }) => title)).toEqual(['光合作用', '甲']);
});

it('what is unfiled at midnight goes into the next round, and is open again when the filing is taken back', async () => {
  await question(root);
  files({ reply: '', node_proposals: [create('甲')] });
  const DAY = 86_400_000;
  expect((await syncMindmap(ROUND - DAY)).no_new_threads).toBe(true);
  expect((await syncMindmap(ROUND + DAY)).results).toMatchObject([{ counts: { create: 1 } }]);
  expect((await syncMindmap(ROUND + DAY)).no_new_threads).toBe(true);

  const [step] = listModelSteps(root.mindmap_id);
  const undone = takeBack(step!);
  expect(listOutline(root.mindmap_id)).toHaveLength(1);
  takeBack(undone);
  expect((await syncMindmap(ROUND + DAY)).no_new_threads).toBe(true);
  takeBack(step!);
  expect((await syncMindmap(ROUND + DAY)).results).toMatchObject([{ counts: { create: 1 } }]);
});

it('files the latest talks of many, and tells what had no room', async () => {
  const long = '字'.repeat(20_000);
  const nodes = ['甲', '乙'].map((title) => engine.node({ title, parent_id: root.id }));
  files({ reply: '', node_proposals: [] });
  for (const node of nodes) {
    await question(node, '为什么？'.repeat(15_000));
    await ask({
      node_id: node.id,
      round_id: ROUND,
      question: '这份呢？',
      materials: [{ title: '一', text: long }],
    });
    await ask({
      node_id: node.id,
      round_id: ROUND,
      question: '那份呢？',
      materials: [{ title: '二', text: `${long.slice(1)}。` }],
    });
  }
  expect((await syncMindmap(ROUND)).results).toMatchObject([{ filed: true, waiting: 1, left_out: ['二'] }]);
  expect((await syncMindmap(ROUND)).results).toMatchObject([{ filed: true, waiting: 0 }]);
  expect(filings().map((prompt) => JSON.parse(prompt.split('\n')[0]!).chat_threads.length)).toEqual([1, 1]);
});
