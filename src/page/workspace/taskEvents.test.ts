import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EVENTS_RESUMED } from '../../bridge/webBridge.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import type { Task, TaskType } from '../../shared/records/task.ts';
import { createMemoryHost, type MemoryHost } from './memoryHost.fixture.ts';
import { closeWorkspace, openWorkspace, workspaces } from './registry.ts';
import { isTaskRunning } from './runningTasks.ts';
import { createTestCanvas } from './scope.fixture.ts';
import { subscribeTaskEvents } from './taskEvents.ts';
import type { Workspace } from './workspace.ts';

let host: MemoryHost;
let workspace: Workspace;
let root: MindmapNode;
let node: MindmapNode;
let lastTaskId = 0;

beforeEach(async () => {
  host = createMemoryHost();
  globalThis.desktopAPI = host.api;
  subscribeTaskEvents();
  const mindmap = host.createMindmap('图');
  root = host.addRoot(mindmap);
  node = host.addNode(root, '光', { content: '旧', description: '{"__deck":"旧"}' });
  workspace = openWorkspace(mindmap);
  workspace.attachEngine(createTestCanvas(workspace.scope));
  await settle();
});
afterEach(() => {
  for (const { mindmapId } of workspaces()) closeWorkspace(mindmapId);
  vi.restoreAllMocks();
});

const settle = () => new Promise((resolve) => setTimeout(resolve, 5));
const shown = () => [...workspace.scope.mm.mindmapState.nodes.values()];
const lookups = () => host.calls.filter((channel) => channel === 'ai:getTasks').length;

function taskRow(task_type: TaskType, fields: Partial<Task> = {}): Task {
  const id = ++lastTaskId;
  const place = { mindmap_id: workspace.mindmapId, node_id: node.id };
  return { id, task_type, status: 'pending', input_params: '{}', ...place, ...fields } as Task;
}

function start(task_type: TaskType, fields?: Partial<Task>): Task {
  const task = taskRow(task_type, fields);
  host.emit('task:created', task);
  return task;
}

describe('the record of running tasks', () => {
  it('keeps a map busy until its last task has ended, without asking the host', () => {
    const first = start('expand');
    const second = start('source_map');
    const elsewhere = start('recap', { mindmap_id: null });
    host.emit('task:progress', { id: first.id, progress: 10 });
    expect([workspace.busy(), workspace.sourceMapGenerating()]).toEqual([true, true]);
    host.emit('task:complete', { id: second.id, result: { nodes: [] } });
    expect([workspace.busy(), workspace.sourceMapGenerating()]).toEqual([true, false]);
    host.emit('task:error', { id: first.id, error: '停了' });
    expect([workspace.busy(), isTaskRunning()]).toEqual([false, true]);
    host.emit('task:error', { id: elsewhere.id, error: '停了' });
    expect(isTaskRunning()).toBe(false);
    expect(lookups()).toBe(0);
  });

  it('looks up a task that began before the page did, once', async () => {
    const task = taskRow('recap', { status: 'running' });
    host.tasks.push(task);
    for (const progress of [20, 40, 60]) host.emit('task:progress', { id: task.id, progress });
    await settle();
    expect(workspace.busy()).toBe(true);
    expect(lookups()).toBe(1);
    host.emit('task:error', { id: task.id, error: '停了' });
    expect(workspace.busy()).toBe(false);
  });

  it('is not brought back by a lookup that is answered after the end', async () => {
    const task = taskRow('enrich', { status: 'running' });
    host.tasks.push(task);
    host.intercept((channel) => (channel === 'ai:getTasks' ? settle() : undefined));
    host.emit('task:progress', { id: task.id, progress: 100 });
    host.emit('task:complete', { id: task.id, result: { description: '新的' } });
    await settle();
    await settle();
    expect(workspace.busy()).toBe(false);
    await eventually(() => expect(host.nodes.get(node.id)!.description).toBe('{"__deck":"新的"}'));
  });
});

describe('what happened while the connection was broken', () => {
  const resume = async () => {
    window.dispatchEvent(new Event(EVENTS_RESUMED));
    await settle();
    await settle();
  };
  /** A task that ends unheard. */
  function endUnheard(task_type: TaskType, fields: Partial<Task>): void {
    host.tasks.push({ ...start(task_type), ...fields });
  }

  it('is made up for: the map is read again, and tasks come to their end', async () => {
    endUnheard('expand', { status: 'completed', result: '{"nodes":[{"title":"折射"}]}' });
    endUnheard('enrich', { status: 'failed', result: '{}' });
    start('recap');
    host.addNode(root, '在手机上加的');
    await resume();
    expect(shown().map((each) => each.title)).toEqual(['图', '光', '在手机上加的', '折射']);
    expect([workspace.busy(), isTaskRunning()]).toEqual([false, false]);
  });

  it('does not bring back a text that was edited since another device had received it', async () => {
    const description = 'AI 写的';
    endUnheard('enrich', { status: 'completed', result: JSON.stringify({ description }) });
    const { id: task_id } = host.tasks.at(-1)!;
    await host.api.db.writeTaskTexts({ task_id, id: node.id, description });
    host.updateNode({ id: node.id, description: '后来改的' });
    await resume();
    expect(host.nodes.get(node.id)!.description).toContain('后来改的');
    expect(shown().find((each) => each.id === node.id)!.description).toContain('后来改的');
  });

  it('closes a map that was deleted', async () => {
    vi.spyOn(host.api.db, 'listMindmaps').mockResolvedValue([]);
    await resume();
    expect(workspaces()).toEqual([]);
  });
});

describe('a result', () => {
  const items = [{ title: '折射', children: [{ title: '棱镜' }] }, { title: '反射' }, { title: '散射' }];

  it('is inserted once, though other pages insert it too and its end is told twice', async () => {
    workspace.scope.mm.updateNode(String(node.id), { collapsed: 1 });
    const task = start('expand');
    const target = { mindmap_id: node.mindmap_id, parent_id: node.id };
    await host.api.db.insertNodeTree({ task_id: task.id, ...target, items });
    for (let i = 0; i < 2; i++) host.emit('task:complete', { id: task.id, result: { nodes: items } });
    await settle();
    const children = shown().filter((each) => each.parent_id === node.id);
    expect(children.map((each) => [each.title, each.sort_order, each.node_type])).toEqual([
      ['折射', 0, 'branch'],
      ['反射', 1, 'leaf'],
      ['散射', 2, 'leaf'],
    ]);
    expect(host.nodes.size).toBe(6);
    expect(shown()).toHaveLength(6);
    // The new cards are there to be seen, each in a place of its own.
    expect(shown().find((each) => each.id === node.id)!.collapsed).toBe(0);
    expect(new Set(shown().map((each) => `${each.pos_x},${each.pos_y}`)).size).toBe(6);
  });

  it('of a source text goes below the root', async () => {
    const task = start('source_map', { node_id: null });
    host.emit('task:complete', { id: task.id, result: { nodes: items } });
    await settle();
    expect(shown().filter((each) => each.parent_id === root.id)).toHaveLength(4);
  });

  it('that corrects a node can be undone, and changes only what it has new', async () => {
    const task = start('correct');
    host.tasks.push(task);
    const result = { title: ' 光 ', content: ' ', description: '新' };
    for (let i = 0; i < 2; i++) {
      host.emit('task:complete', { id: task.id, result });
      await settle();
    }
    const corrected = { title: '光', content: '旧', description: '{"__deck":"新"}' };
    expect(host.nodes.get(node.id)).toMatchObject(corrected);
    expect([...workspace.scope.cv.canvasState.highlightedNodeIds]).toEqual([String(node.id)]);
    await workspace.scope.undo.undo();
    expect(host.nodes.get(node.id)).toEqual(node);
    expect(workspace.scope.undo.canUndo()).toBe(false);
  });

  it.each([
    ['a blank description', 'enrich', { description: '  ' }],
    ['nothing new', 'correct', { title: '光', content: ' ' }],
    ['another kind of task', 'recap', { description: '新' }],
  ] as const)('with %s changes nothing', async (_, type, result) => {
    const before = [...host.nodes.values()];
    host.emit('task:complete', { id: start(type).id, result });
    await settle();
    expect([...host.nodes.values()]).toEqual(before);
    expect(workspace.scope.undo.canUndo()).toBe(false);
  });

  it('that is a whole map opens it, with the passages it rests on', async () => {
    const source = (name: string) => ({
      doc_filepath: `/${name}`,
      doc_filename: name,
      chunk_content: `${name}的原文`,
    });
    host.settings.set(`rag_sources_${workspace.mindmapId}`, [source('一.pdf'), source('二.pdf')]);
    const input = { prompt: '量子', mindmap_id: workspace.mindmapId };
    const task = start('generate', { node_id: null, input_params: JSON.stringify(input) });
    host.emit('task:complete', { id: task.id, result: { nodes: items } });
    await settle();
    const opened = workspaces().at(-1)!;
    expect([opened.title(), opened.active()]).toEqual(['量子', true]);
    const newRoot = [...host.nodes.values()].find((each) => each.mindmap_id === opened.mindmapId)!;
    expect(newRoot).toMatchObject({
      node_type: 'root',
      title: '量子',
      source_doc: '/一.pdf',
      source_chunk: '### 来源 1（一.pdf）\n\n一.pdf的原文\n\n---\n\n### 来源 2（二.pdf）\n\n二.pdf的原文',
    });
  });
});

it('follows the changes that the host makes by itself', async () => {
  await workspace.scope.edits.editNode(String(node.id), { title: '光学' });
  host.addNode(node, '课上加的');
  host.emit('mindmap:nodes-changed', { mindmap_id: workspace.mindmapId });
  await settle();
  expect(shown()).toHaveLength(3);
  expect(workspace.scope.undo.canUndo()).toBe(true);
  host.emit('mindmap:nodes-changed', { mindmap_id: workspace.mindmapId, restructured: true });
  await settle();
  expect(workspace.scope.undo.canUndo()).toBe(false);
});
