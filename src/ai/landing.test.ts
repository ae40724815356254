import { afterEach, beforeEach, expect, test } from 'vitest';
import { deleteBranches } from '../db/maps/edits.ts';
import { getNode, listMindmaps, readMindmap } from '../db/maps/mindmaps.ts';
import { writeSetting } from '../db/settings.ts';
import { getTaskById } from '../db/tasks.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import type { Task, TaskRequest } from '../shared/records/task.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { createTask, startTask } from './tasks.ts';

let engine: Engine;
let root: MindmapNode;
let node: MindmapNode;
beforeEach(async () => {
  engine = await startEngine();
  root = engine.node({ title: '光合作用', node_type: 'root' });
  node = engine.node({ parent_id: root.id, content: '旧', level: 1 });
});
afterEach(() => engine.close());

/** No page is open: the engine's window only listens. */
async function run(request: Partial<TaskRequest>, answer: unknown): Promise<Task> {
  engine.model.answer = () => (typeof answer === 'function' ? answer() : answer);
  const place = { mindmap_id: node.mindmap_id, node_id: node.id };
  const { id } = createTask({ task_type: 'expand', prompt: '', ...place, ...request });
  await startTask(id, engine.provider('ok'));
  return getTaskById(id)!;
}

const TREE = { nodes: [{ title: '折射', children: [{ title: '棱镜' }, { content: '没有标题' }] }, '乱写'] };
const children = (parent: MindmapNode) =>
  readMindmap(parent.mindmap_id)!
    .nodes.filter((each) => each.parent_id === parent.id)
    .map((each) => each.title);
const sent = (event: string) =>
  engine.events.filter((each) => each.event === event).map((each) => each.payload);

test('a tree hangs below its node, or below the root when it was made of a text', async () => {
  await run({}, TREE);
  await run({ task_type: 'source_map', node_id: null, source_text: '原文' }, TREE);
  expect([children(node), children(root)]).toEqual([['折射'], ['光反应', '折射']]);
  expect(sent('mindmap:nodes-changed')).toMatchObject([{ mindmap_id: node.mindmap_id }, {}]);
  expect(sent('task:complete')[0]).toMatchObject({ change: { nodes: [{ before: null }, {}, {}] } });
});

test.each([
  ['cards with names', { nodes: [{ name: '折射' }, { label: '反射' }] }, ['折射'], ''],
  ['cards without any text', { nodes: [{ label: '反射' }] }, [], 'AI 这次没有给出新的卡片，请再试一次'],
  ['no cards', { nodes: [] }, [], 'AI 这次没有给出新的卡片，请再试一次'],
])(
  'an expansion that brings %s adds what can be read, or says that nothing came',
  async (_, answer, titles, error) => {
    const { status, error_message } = await run({}, answer);
    expect([children(node), status, error_message ?? '']).toEqual([
      titles,
      error ? 'failed' : 'completed',
      error,
    ]);
  },
);

test('a correction writes only what it has new, an answer only its lecture', async () => {
  const slides = [{ title: '页', body: '正文' }];
  await run({ task_type: 'correct', prompt: '错了' }, { title: ' 光反应 ', content: '新', slides });
  expect(getNode(node.id)).toMatchObject({
    title: '光反应',
    content: '新',
    description: expect.stringContaining('正文'),
  });
  const [change] = sent('task:complete') as { change: { nodes: { after: object }[] } }[];
  expect(Object.keys(change!.change.nodes[0]!.after)).toEqual(['content', 'description']);
});

test('a whole map rests on the passages that its topic was looked up in', async () => {
  const source = (name: string) => ({
    doc_filepath: `/${name}`,
    doc_filename: name,
    chunk_content: `${name}的原文`,
  });
  const key = `rag_sources_${node.mindmap_id}` as const;
  const generate = async (prompt: string) => {
    await run({ task_type: 'generate', node_id: null, prompt }, TREE);
    const map = listMindmaps()[0]!;
    return { map, root: readMindmap(map.id)!.nodes.find((each) => each.parent_id === null)! };
  };
  writeSetting(key, [source('一.pdf'), source('二.pdf')]);
  const first = await generate('量子');
  expect(first.root).toMatchObject({
    title: '量子',
    source_doc: '/一.pdf',
    source_chunk: '### 来源 1（一.pdf）\n\n一.pdf的原文\n\n---\n\n### 来源 2（二.pdf）\n\n二.pdf的原文',
  });
  expect(children(first.root)).toEqual(['折射']);
  expect(sent('task:complete')).toMatchObject([{ mindmap: first.map }]);
  expect(sent('mindmap:list-changed')).toHaveLength(1);

  writeSetting(key, [source('一.pdf')]);
  expect((await generate('')).root).toMatchObject({
    title: 'AI Generated Mindmap',
    source_chunk: '一.pdf的原文',
  });
  writeSetting(key, 'damaged' as never);
  expect((await generate('波')).root).toMatchObject({ title: '波', source_doc: '', source_chunk: '' });
});

test('an answer whose card has gone meanwhile says so, and is kept', async () => {
  const task = await run({}, () => {
    deleteBranches(node.mindmap_id, [node.id]);
    return TREE;
  });
  expect(task).toMatchObject({
    status: 'failed',
    error_message: '这个节点在生成期间被删除了，结果没有地方放',
  });
  expect(JSON.parse(task.result).nodes[0].title).toBe('折射');
  expect(sent('task:error')).toHaveLength(1);
  expect(sent('mindmap:nodes-changed')).toEqual([]);
});
