import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openTestMap, type TestMap } from './scope.fixture.ts';

let map: TestMap;
beforeEach(async () => {
  map = await openTestMap();
});
afterEach(() => {
  vi.restoreAllMocks();
});

const silenceErrors = () => vi.spyOn(console, 'error').mockImplementation(() => {});

describe('moving', () => {
  it('hangs a subtree last under its new parent and keeps levels and edges in step', async () => {
    const { scope, keys, node } = map;
    expect(await scope.edits.reparent(keys.A, keys.b1)).toBe(true);
    expect(node(keys.A)).toMatchObject({ parent_id: Number(keys.b1), level: 3, sort_order: 0 });
    expect(node(keys.a1)).toMatchObject({ parent_id: Number(keys.A), level: 4 });
    const intoA = map.pageMap().edges.filter((edge) => edge.target_node_id === Number(keys.A));
    expect(intoA.map((edge) => edge.source_node_id)).toEqual([Number(keys.b1)]);
    expect(map.pageMap()).toEqual(map.hostMap());
    expect(map.canvas.relayout.mock.calls).toEqual([[keys.b1, undefined]]);
  });

  it('refuses the same parent, the node itself and what lies below it', async () => {
    const { scope, keys, host } = map;
    host.calls.length = 0;
    expect(await scope.edits.reparent(keys.B, keys.图)).toBe(false);
    expect(await scope.edits.reparent(keys.B, keys.B)).toBe(false);
    expect(await scope.edits.reparent(keys.B, keys.b2)).toBe(false);
    expect(host.calls).toEqual([]);
  });

  it.each([
    ['the node', 'db:updateNode', 1],
    ['a level below it', 'db:updateNode', 2],
    ['the old edge', 'db:deleteEdge', 1],
    ['the new edge', 'db:createEdge', 1],
  ] as const)('leaves nothing half-done when %s cannot be written', async (_, channel, nth) => {
    const { scope, keys, host } = map;
    silenceErrors();
    const before = map.hostMap();
    host.fail(channel, nth);
    expect(await scope.edits.reparent(keys.A, keys.b1)).toBe(false);
    await map.settle();
    expect(map.hostMap()).toEqual(before);
    expect(map.pageMap()).toEqual(before);
    expect(scope.undo.canUndo()).toBe(false);
  });

  it('numbers the siblings anew, and takes that back when one of them fails', async () => {
    const { scope, keys, host, node } = map;
    const c = host.addNode(node(keys.图)!, 'C', { sort_order: 7 });
    await scope.load();
    const order = () => [keys.A, keys.B, String(c.id)].map((key) => node(key)!.sort_order);

    silenceErrors();
    host.fail('db:updateNode', 2);
    expect(await scope.edits.reorder(String(c.id), keys.A, 'before')).toBe(false);
    await map.settle();
    expect(order()).toEqual([0, 1, 7]);
    expect(map.pageMap()).toEqual(map.hostMap());

    host.intercept(() => {});
    expect(await scope.edits.reorder(String(c.id), keys.A, 'before')).toBe(true);
    expect(order()).toEqual([1, 2, 0]);
    await scope.undo.undo();
    expect(order()).toEqual([0, 1, 7]);
    await scope.undo.redo();
    expect(order()).toEqual([1, 2, 0]);
    expect(map.pageMap()).toEqual(map.hostMap());
  });
});

describe('deleting', () => {
  it('takes each subtree once, also when a child was selected before its parent', async () => {
    const { scope, keys, host } = map;
    const before = map.hostMap();
    for (const key of [keys.b1, keys.B, keys.a1]) scope.cv.selectNode(key);
    host.calls.length = 0;
    await scope.edits.deleteSelected();
    expect(host.calls.filter((channel) => channel === 'db:deleteNode')).toHaveLength(2);
    expect([...scope.mm.mindmapState.nodes.keys()]).toEqual([keys.图, keys.A]);
    expect(scope.cv.canvasState.selectedNodeIds.size).toBe(0);
    expect(map.canvas.relayout.mock.calls).toEqual([[keys.图, 'center-in-viewport']]);
    await scope.undo.undo();
    expect(map.hostMap()).toEqual(before);
    expect(map.pageMap()).toEqual(before);
  });

  it('keeps on the map, and out of undo, what the host did not delete', async () => {
    const { scope, keys, host, node } = map;
    silenceErrors();
    scope.cv.selectNode(keys.A);
    scope.cv.selectNode(keys.B);
    host.fail('db:deleteNode', 1);
    await scope.edits.deleteSelected();
    await map.settle();
    expect(node(keys.A)).toBeDefined();
    expect(node(keys.B)).toBeUndefined();
    expect(map.pageMap()).toEqual(map.hostMap());
    host.intercept(() => {});
    await scope.undo.undo();
    expect(host.nodes.size).toBe(6);
  });

  it('sees that a node is gone when only the answer to its deletion was lost', async () => {
    const { scope, keys, host, node } = map;
    silenceErrors();
    host.intercept((channel) => channel === 'db:deleteNode' && Promise.reject(new Error('断了')));
    await scope.edits.deleteSubtree(keys.A);
    await map.settle();
    expect(node(keys.A)).toBeUndefined();
  });

  it('brings back what another device had written below the node', async () => {
    const { scope, keys, host, node } = map;
    const added = host.addNode(node(keys.A)!, '手机上加的');
    host.updateNode({ id: Number(keys.a1), title: '手机上改的' });
    await scope.edits.deleteSubtree(keys.A);
    await scope.undo.undo();
    expect(host.nodes.get(added.id)?.title).toBe('手机上加的');
    expect(node(keys.a1)?.title).toBe('手机上改的');
  });
});

describe('adding', () => {
  it('opens the parent, puts the new node last and centres it', async () => {
    const { scope, keys, node, host } = map;
    host.updateNode({ id: Number(keys.b2), sort_order: 3 });
    await scope.load();
    scope.mm.updateNode(keys.B, { collapsed: 1 });
    const key = (await scope.edits.addChild(keys.B))!;
    expect(node(key)).toMatchObject({ title: '新节点', level: 2, sort_order: 4, node_type: 'branch' });
    expect(node(keys.B)!.collapsed).toBe(0);
    expect(map.canvas.relayout.mock.lastCall).toEqual([key, 'center-in-viewport']);
  });

  it('leaves no node without an edge', async () => {
    const { scope, keys, host } = map;
    silenceErrors();
    const before = map.hostMap();
    host.fail('db:createEdge');
    expect(await scope.edits.addChild(keys.B)).toBeNull();
    await map.settle();
    expect(map.hostMap()).toEqual(before);
    expect(map.pageMap()).toEqual(before);
  });
});

it('tells the editor when texts could not be saved', async () => {
  const { scope, keys, host, node } = map;
  host.fail('db:updateNode');
  await expect(scope.edits.editNode(keys.A, { title: '新' })).rejects.toThrow('没连上');
  expect(node(keys.A)!.title).toBe('A');
  expect(scope.undo.canUndo()).toBe(false);
  await expect(scope.edits.editNode('999', { title: '新' })).rejects.toThrow('这个节点已经不在了');
});

it('leaves a title alone that was changed on another device and not here', async () => {
  const { scope, keys, host } = map;
  host.updateNode({ id: Number(keys.A), title: '在手机上改的' });
  await scope.edits.editNode(keys.A, { title: 'A', content: '新' });
  expect(host.nodes.get(Number(keys.A))).toMatchObject({ title: '在手机上改的', content: '新' });
});

it('folds in the database, but unfolds for a look only on this page', async () => {
  const { scope, keys, host, node } = map;
  await scope.edits.toggleCollapsed(keys.a1);
  expect(node(keys.a1)!.collapsed).toBe(0);
  await scope.edits.toggleCollapsed(keys.A);
  expect(host.nodes.get(Number(keys.A))!.collapsed).toBe(1);
  scope.edits.unfold(keys.A);
  expect(node(keys.A)!.collapsed).toBe(0);
  expect(host.nodes.get(Number(keys.A))!.collapsed).toBe(1);
});
