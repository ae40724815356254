import { afterEach, beforeEach, expect, it } from 'vitest';
import { deck, type Engine, startEngine } from '../ai/engine.fixture.ts';
import { listCoverage } from '../db/cards/coverage.ts';
import { insertFlashcard, listNodeFlashcards, setNodeNoCards } from '../db/cards/flashcards.ts';
import { listDue } from '../db/cards/reviewCards.ts';
import { getDatabase } from '../db/index.ts';
import { getTasks } from '../db/tasks.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { evaluate, fillGaps, normalizeCoverageResult } from './coverage.ts';
import { abortFill, fillStatus, startMapFill } from './mapFill.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
});
afterEach(() => engine.close());

const card = (node_id: number, more = {}) =>
  insertFlashcard({
    node_id,
    front: '问',
    back: '因为',
    correct_answer: '对',
    question_type: 'true_false',
    ...more,
  });
const asked = () => engine.model.requests.map(({ body }) => JSON.parse(body.messages.at(-1)!.content));
const reviewEvents = () => engine.events.filter(({ event }) => event === 'review:changed');
const points = (count: number) => Array.from({ length: count }, (_, index) => `考点${index}`);

it.each([
  ['a point on both lists is covered', ['A', 'B'], ['B', 'C', 'D'], 90, { missing: ['C', 'D'], score: 50 }],
  ['a lower judgement holds', ['A', 'B', 'C'], ['D'], '60', { score: 60 }],
  ['nothing to ask', [], [], 70, { score: 0 }],
  ['a forgotten score is the share', ['A'], [], null, { score: 100 }],
  ['so is an empty one', ['A'], [], '', { score: 100 }],
  ['twelve points at most', points(15), [null, ' ', 7], 100, { covered: points(12), missing: ['7'] }],
])('%s', (_, covered, missing, score, expected) => {
  expect(normalizeCoverageResult({ covered, missing, score })).toMatchObject(expected);
});

it('a judgement lasts until the node has more or fewer cards', async () => {
  const { id } = engine.node();
  const existing = card(id, { importance: 0 });
  engine.model.answer = () => ({ covered: ['甲'], missing: ['乙'], score: 50 });
  expect(await evaluate(id)).toMatchObject({ node_id: id, score: 50, cards_at: 1, stale: false });
  expect(asked()[0]).toMatchObject({
    node: { id, title: '光反应', path: [] },
    cards: [{ front: '问', correct_answer: '对', explanation: '因为' }],
  });
  card(id);
  expect(listCoverage([id, '2', 3.5])).toMatchObject([{ covered: ['甲'], missing: ['乙'], stale: true }]);
  getDatabase().prepare('DELETE FROM flashcards WHERE id = ?').run(existing.id);
  expect(listCoverage([id])).toMatchObject([{ stale: false }]);

  engine.model.answer = () => '抱歉，我看不懂。';
  await expect(evaluate(id)).rejects.toThrow('覆盖度评估返回空结果');
  expect(listCoverage([id])).toMatchObject([{ score: 50 }]);
});

it.each([
  { score: 0 },
  { covered: [], missing: '乙' },
  { covered: [], missing: [{ point: '乙' }] },
  { covered: [{ point: '甲' }], missing: [] },
])('a judgement that cannot be read is not kept: %j', async (reply) => {
  const { id } = engine.node();
  engine.model.answer = () => reply;
  await expect(evaluate(id)).rejects.toThrow('覆盖度评估返回空结果');
  expect(listCoverage([id])).toEqual([]);
});

it('an empty judgement is no reason to make no cards the next time', async () => {
  const { id } = engine.node();
  engine.model.answer = () => ({ covered: [], missing: [], score: 0 });
  expect(await fillGaps(id)).toEqual({ cards: [], gaps: 0 });
  engine.model.answer = (prompt) =>
    JSON.parse(prompt).gaps ? { flashcards: [choice] } : { covered: [], missing: ['乙'], score: 0 };
  expect((await fillGaps(id)).cards).toHaveLength(1);
});

it('a card that joins while the model judges makes the judgement stale', async () => {
  const { id } = engine.node();
  engine.model.answer = () => {
    card(id);
    return { covered: [], missing: ['乙'], score: 0 };
  };
  expect(await evaluate(id)).toMatchObject({ cards_at: 0, stale: true });
});

const choice = {
  front: '新',
  back: '因为',
  question_type: 'single_choice',
  options: ['甲', '乙'],
  correct_answer: '甲',
};

it('missing points get cards, which wait to be collected', async () => {
  const { id } = engine.node();
  engine.model.answer = (prompt) =>
    JSON.parse(prompt).gaps ? { flashcards: [choice] } : { covered: [], missing: points(10), score: 0 };
  const { cards, gaps } = await fillGaps(id);
  expect(gaps).toBe(8);
  expect(cards).toMatchObject([{ node_id: id, front: '新', options: ['甲', '乙'], collected: 0 }]);
  expect(asked().at(-1).gaps).toEqual(points(8));
  expect(reviewEvents()).toHaveLength(1);
});

it('a node that is gone, or wants no cards any more, gets none', async () => {
  const { id } = engine.node();
  await expect(fillGaps(99)).rejects.toThrow('这个知识点已经不在了');
  engine.model.answer = (prompt) => {
    if (!JSON.parse(prompt).gaps) return { covered: [], missing: ['乙'], score: 0 };
    setNodeNoCards(id, true);
    return { flashcards: [choice] };
  };
  await expect(fillGaps(id)).rejects.toThrow('这个知识点标了「无需卡片」');
  expect(listNodeFlashcards(id)).toEqual([]);
  await expect(evaluate(id)).rejects.toThrow('这个知识点标了「无需卡片」');
});

const fillEnds = (mindmapId: number) => eventually(() => expect(fillStatus(mindmapId).running).toBe(false));
const fillTask = () => getTasks().find(({ input_params }) => input_params.includes('整图生成'))!;

it('a map is filled from the ends of its branches, until it is stopped', async () => {
  const branch = engine.node({ title: '枝', content: '摘要' });
  const leaves = points(9).map((title) => engine.node({ title, content: '摘要', parent_id: branch.id }));
  const { mindmap_id } = branch;
  engine.node({ node_type: 'root', content: '摘要' });
  card(engine.node({ content: '摘要' }).id, { importance: 0 });
  engine.node({ content: ' ' });
  setNodeNoCards(engine.node({ content: '摘要' }).id, true);
  const said = engine.node({ content: '', description: deck({ body: '正文' }) });
  engine.model.answer = (prompt) => {
    const { node, gaps } = JSON.parse(prompt);
    if (node.title === '考点2') abortFill(mindmap_id);
    return gaps ? { flashcards: [choice] } : { covered: [], missing: ['乙'], score: 0 };
  };

  startMapFill(mindmap_id);
  expect(fillStatus(mindmap_id)).toMatchObject({ running: true, done: 0, total: 11 });
  expect(() => startMapFill(mindmap_id)).toThrow('这张导图正在生成闪卡，请等它结束或先中止');
  await fillEnds(mindmap_id);
  const { payload } = engine.events.findLast(({ event }) => event === 'task:complete')!;
  expect(payload).toEqual({ id: fillTask().id, result: { nodes: 3, cards: 3, aborted: true } });
  expect(reviewEvents()).toHaveLength(1);

  engine.model.answer = (prompt) =>
    JSON.parse(prompt).gaps ? { flashcards: [choice] } : { covered: [], missing: ['乙'], score: 0 };
  startMapFill(mindmap_id);
  await fillEnds(mindmap_id);
  const order = [...new Set(asked().map(({ node }) => node.id))];
  expect(order).toEqual([...leaves.map(({ id }) => id), said.id, branch.id]);
  expect(() => startMapFill(mindmap_id)).toThrow('这张图上的知识点都已经出过卡');
  expect(abortFill(mindmap_id)).toBe(false);
});

it('one node that fails is skipped and told; when all fail, so does the fill, until the next start', async () => {
  const nodes = points(2).map((title) => engine.node({ title, content: '摘要' }));
  const { mindmap_id } = nodes[0]!;
  engine.model.answer = () => '抱歉。';
  startMapFill(mindmap_id);
  await fillEnds(mindmap_id);
  expect(fillTask()).toMatchObject({ status: 'failed', error_message: '覆盖度评估返回空结果' });
  expect(fillStatus(mindmap_id).error).toBe('覆盖度评估返回空结果');

  engine.model.answer = (prompt) => {
    const { node, gaps } = JSON.parse(prompt);
    if (node.id === nodes[0]!.id) return '抱歉。';
    return gaps ? { flashcards: [choice] } : { covered: [], missing: ['乙'], score: 0 };
  };
  startMapFill(mindmap_id, true);
  expect(fillStatus(mindmap_id).error).toBe('');
  await fillEnds(mindmap_id);
  expect(fillStatus(mindmap_id).error).toBe('有 1 个节点没出成闪卡：覆盖度评估返回空结果');
  expect(listDue(9)).toMatchObject([{ node_id: nodes[1]!.id }]);
});
