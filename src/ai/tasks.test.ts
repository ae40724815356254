import { afterEach, beforeEach, expect, test } from 'vitest';
import { getLogsByTaskId } from '../db/callLog.ts';
import { getDatabase } from '../db/index.ts';
import { getNode, updateNode } from '../db/maps/mindmaps.ts';
import { getTaskById, getTasks, listTaskSummaries, updateTask } from '../db/tasks.ts';
import { parseDeck } from '../shared/deck.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import type { Task, TaskRequest } from '../shared/records/task.ts';
import { deck, type Engine, openWindow, startEngine } from './engine.fixture.ts';
import { handleMermaidCheckResult } from './mermaidCheck.ts';
import { createTask, runTracked, startTask, stopTask } from './tasks.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
});
afterEach(() => engine.close());

interface Outcome {
  nodes: { title: string; description: string }[];
  description: string;
}

async function run(model: string, request: Partial<TaskRequest>): Promise<Task & { outcome: Outcome }> {
  const provider = engine.provider(model);
  const { id } = createTask({ task_type: 'expand', prompt: '', ...request });
  await startTask(id, provider);
  const task = getTaskById(id)!;
  return { ...task, outcome: JSON.parse(task.result) };
}

test('"expand" tells the model what was typed and the pages how it goes', async () => {
  const node = engine.node({ title: '暗反应' });
  const task = await run('ok', { node_id: node.id, mindmap_id: node.mindmap_id, prompt: '  只要两个  ' });

  expect(task.status).toBe('completed');
  expect(task.outcome.nodes[0]).toMatchObject({ title: '叶绿体的结构' });
  expect(parseDeck(task.outcome.nodes[0]!.description)).toHaveLength(1);
  expect(
    engine.events.map(({ event, payload }) => [event, (payload as { progress: number }).progress]),
  ).toEqual([
    ['task:created', 0],
    ['task:progress', 10],
    ['task:progress', 100],
    ['task:complete', undefined],
    ['mindmap:nodes-changed', undefined],
  ]);

  const [{ body }] = engine.model.requests as [(typeof engine.model.requests)[0]];
  expect(body).toMatchObject({ max_tokens: 40960, temperature: 0.7 });
  const message = body.messages.at(-1)!.content;
  expect(message).toMatch(/^## 十、输入信息\n\n节点标题：暗反应\n/);
  expect(message.split('\n')).toContain('学习者的补充要求：只要两个');
  expect(message).toContain('导图主题：光合作用');
  expect(message).not.toContain('参考文档：');

  const [call] = getLogsByTaskId(task.id);
  expect(call).toMatchObject({ task_type: 'expand', status: 'success', model_id: 'ok', error_message: '' });
  expect(call!.input_tokens).toBeGreaterThan(1000);
});

test('what was typed names the topic where no node has a title', async () => {
  await run('ok', { task_type: 'generate', prompt: '光合作用' });
  await run('ok', {
    task_type: 'enrich',
    prompt: '为什么？',
    node_id: engine.node({ title: '', from_question: true }).id,
  });
  const [generate, ask] = engine.model.requests.map((request) => request.body.messages.at(-1)!.content);
  expect(generate).toMatch(/^# 输入\n\n主题：光合作用\n/);
  expect(ask).toMatch(/^# 本次答疑的输入\n[\s\S]*\n为什么？\n/);
  expect(ask).not.toContain('补充要求');
});

test('the first answer to a question gives its card a title, unless somebody has done so', async () => {
  const ask = { title: '时间复杂度', slides: [{ title: '页', body: '正文', steps: [{ say: '讲。' }] }] };
  const question = engine.node({ title: 'O(n) 到底是什么意思？', from_question: true });
  const again = (title: string, rename?: string) => {
    engine.model.answer = () => {
      if (rename) updateNode({ id: question.id, title: rename });
      return { ...ask, title };
    };
    return run('ok', { task_type: 'enrich', node_id: question.id });
  };
  await again('时间复杂度');
  expect(getNode(question.id)!.title).toBe('时间复杂度');
  await again('别的');
  expect(getNode(question.id)!.title).toBe('时间复杂度');
  updateNode({ id: question.id, description: '' });
  await again('别的', '大 O');
  expect(getNode(question.id)!.title).toBe('大 O');
});

test('what somebody has written while the model thought stays, and the new pages follow it', async () => {
  const page = (title: string) => ({ title, steps: [{ say: `讲${title}。` }] });
  const node = engine.node({ title: '旧', content: '旧', description: deck(page('一')) });
  engine.model.answer = () => {
    updateNode({ id: node.id, title: '手写', description: deck(page('一'), page('手写')) });
    return { title: '改', content: '改', slides: [page('改')] };
  };
  await run('ok', { task_type: 'correct', node_id: node.id });
  const { title, content, description } = getNode(node.id)!;
  const pages = parseDeck(description).map((slide) => slide.title);
  expect([title, content, ...pages]).toEqual(['手写', '改', '一', '手写', '改']);
});

const LECTURE = deck({ title: '旧讲稿', body: '原来的内容' });

test.each([
  ['a cut-off deck', 'cut', 'enrich', LECTURE, '分页内容'],
  ['a refusal in prose', 'prose', 'enrich', LECTURE, '分页内容'],
  ['a refusal in prose', 'prose', 'correct', '', '分页内容'],
  ['a cut-off deck for an empty node', 'cut', 'enrich', '', '分页内容'],
  ['an empty reply', 'empty', 'enrich', '', '分页内容'],
  ['a cut-off tree', 'cut', 'expand', '', '节点'],
  ['an empty reply', 'empty', 'generate', '', '节点'],
] as const)('%s (%s) fails "%s" and changes nothing', async (_, model, task_type, description, missing) => {
  const node = engine.node({ description });
  const task = await run(model, { task_type, node_id: node.id });
  expect(task).toMatchObject({
    status: 'failed',
    error_message: `这次没有拿到可用的${missing}，请重试一次`,
    result: '{}',
  });
  expect(getNode(node.id)).toEqual(node);
  expect(engine.events.at(-1)!.event).toBe('task:error');
});

test('prose becomes the first lecture of an empty node, and an empty tree is an answer', async () => {
  const prose = await run('prose', { task_type: 'enrich', node_id: engine.node().id });
  expect(prose.outcome).toEqual({ slides: [], description: expect.stringMatching(/^光合作用是/) });
  engine.model.answer = () => ({ nodes: [] });
  expect(await run('ok', { task_type: 'source_map' })).toMatchObject({
    status: 'completed',
    outcome: { nodes: [] },
  });
});

test.each(['correct', 'enrich'] as const)(
  '"%s" keeps the simulations that the model never saw',
  async (task_type) => {
    const simulation = (name: string) => `<html>${name}</html>`;
    const node = engine.node({
      description: deck(
        { title: '一', steps: [{ say: '错字' }, { say: '试试看', simulation: simulation('first') }] },
        { title: '二', steps: [{ say: '试试看', simulation: simulation('second') }] },
        { title: '三', steps: [{ say: '再试', simulation: simulation('old') }] },
      ),
    });
    engine.model.answer = () => ({
      title: '光反应',
      content: '',
      slides: [
        { title: '一', steps: [{ say: '对了' }] },
        { title: '二', steps: [{ say: '试试看' }] },
        {
          title: '三',
          steps: [{ say: '再试', simulation: simulation('new') }, { say: '试试看' }, { say: '再试' }],
        },
      ],
    });
    const { outcome } = await run('ok', { task_type, node_id: node.id, prompt: '有错字' });
    const kept = parseDeck(outcome.description).map((slide) =>
      slide.steps.map((step) => step.simulation?.html),
    );
    expect(kept).toEqual([
      [undefined],
      [simulation('second')],
      [simulation('new'), simulation('first'), undefined],
    ]);
  },
);

test('a correction keeps the axis titles of a chart, which no prompt quotes, unless it is another chart', async () => {
  const chart = (title: string, values: number[], axes: object = {}) => ({
    type: 'bar',
    title,
    labels: ['早', '晚'],
    series: [{ name: '', values }],
    ...axes,
  });
  const axes = { xTitle: '时段', yTitle: '气泡（个/分）' };
  const slides = (...charts: object[]) => charts.map((each) => ({ steps: [{ say: '看图', chart: each }] }));
  const node = engine.node({
    description: deck(...slides(chart('气泡', [1, 2], axes), chart('光强', [3, 4], axes))),
  });
  const corrected = slides(chart('气泡', [1, 5], { xTitle: '时刻' }), chart('温度', [20, 9]));
  engine.model.answer = () => ({ title: '光反应', content: '', slides: corrected });
  const { outcome } = await run('ok', { task_type: 'correct', node_id: node.id, prompt: '晚上是 5' });
  const titles = parseDeck(outcome.description).map(({ steps }) => [
    steps[0]!.chart!.xTitle,
    steps[0]!.chart!.yTitle,
  ]);
  expect(titles).toEqual([
    ['时刻', '气泡（个/分）'],
    ['', ''],
  ]);
});

test('a stop ends the call, and also takes effect after the checks of its diagrams', async () => {
  const create = () => createTask({ task_type: 'enrich', node_id: engine.node().id }).id;
  const [early, late] = [create(), create()];
  const ended = startTask(early, engine.provider('slow-60000'));
  await eventually(() => expect(engine.model.requests).toHaveLength(1));
  stopTask(early);
  await ended;

  openWindow((event, payload) => {
    if (event !== 'mermaid:check-request') return;
    stopTask(late);
    handleMermaidCheckResult({ id: (payload as { id: number }).id, ok: true });
  });
  const provider = engine.provider('ok');
  await startTask(late, provider);

  for (const id of [early, late]) {
    expect(getTaskById(id)).toMatchObject({ status: 'stopped', error_message: 'Task aborted', result: '{}' });
  }
  expect(getLogsByTaskId(early)).toMatchObject([{ status: 'failed', error_message: 'Task aborted' }]);
  expect(getLogsByTaskId(late)).toMatchObject([{ status: 'success' }]);
  await expect(startTask(999, provider)).rejects.toThrow('Task 999 not found');
});

test('tracked work reports its outcome to the task and to its caller', async () => {
  const stopped = new AbortController();
  const failing = async () => {
    stopped.abort();
    throw new Error('停下了');
  };
  expect(await runTracked('recap', '复盘', async (id) => getTaskById(id)!.status, { mindmapId: 1 })).toBe(
    'running',
  );
  await runTracked('exam', '出卷', async () => {});
  await expect(runTracked('learning', '上课', failing, { signal: stopped.signal })).rejects.toThrow('停下了');
  await expect(runTracked('learning', '上课', failing)).rejects.toThrow('停下了');
  expect(
    getTasks().map(({ status, progress, result, error_message }) => [
      status,
      progress,
      result,
      error_message,
    ]),
  ).toEqual([
    ['failed', 1, '{}', '停下了'],
    ['stopped', 1, '{}', '停下了'],
    ['completed', 100, '{}', ''],
    ['completed', 100, '"running"', ''],
  ]);
});

test('the list of tasks carries no long texts, and one damaged record hides no other', () => {
  const [long, damaged] = [1, 2].map(
    () =>
      createTask({
        task_type: 'source_map',
        prompt: '光'.repeat(1000),
        source_text: '原文',
        ragContext: '段落',
      }).id,
  );
  updateTask(long!, { result: '{"nodes":[]}' });
  getDatabase().prepare(`UPDATE tasks SET input_params = '{' WHERE id = ?`).run(damaged);
  const [second, first] = listTaskSummaries();
  expect(JSON.parse(first!.input_params)).toEqual({ prompt: '光'.repeat(300), is_question: false });
  expect(first).not.toHaveProperty('result');
  expect(second).toMatchObject({ id: damaged, input_params: '{}' });

  // Whoever asks for the tasks themselves, or hears of a new one, gets all of it.
  const whole = getTasks()[1]!;
  expect([whole.result, JSON.parse(whole.input_params).source_text]).toEqual(['{"nodes":[]}', '原文']);
  expect(engine.events[0]!.payload).toMatchObject({ id: long, input_params: whole.input_params });
});

test('a result that cannot be written down ends the task all the same', async () => {
  let nested: unknown[] = [];
  for (let depth = 0; depth < 30_000; depth++) nested = [nested];
  await expect(runTracked('exam', '出卷', async () => nested)).rejects.toThrow();
  expect(getTasks()[0]).toMatchObject({ status: 'failed' });
});
