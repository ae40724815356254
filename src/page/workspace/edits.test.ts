import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { addChild, deleteBranches, editNode, reorder } from '../../db/maps/edits.ts';
import { openTestMap, type TestMap } from './scope.fixture.ts';

let map: TestMap;
const alerts = vi.fn();
beforeEach(async () => {
  map = await openTestMap();
  vi.stubGlobal('alert', alerts.mockReset());
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const silenceErrors = () => vi.spyOn(console, 'error').mockImplementation(() => {});

describe('moving', () => {
  it('hangs a branch last under its new parent, in one call', async () => {
    const { scope, keys, node, host } = map;
    scope.mm.updateNode(keys.b1, { collapsed: 1 });
    host.calls.length = 0;
    expect(await scope.edits.reparent(keys.A, keys.b1)).toBe(true);
    expect(node(keys.b1)!.collapsed).toBe(0);
    expect(host.calls).toEqual(['db:moveBranch']);
    expect(node(keys.A)).toMatchObject({ parent_id: Number(keys.b1), level: 3, sort_order: 0 });
    expect(node(keys.a1)).toMatchObject({ parent_id: Number(keys.A), level: 4 });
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

  it('leaves a card where it is when nothing is beside it already', async () => {
    const { scope, keys } = map;
    expect(await scope.edits.reorder(keys.A, keys.B, 'before')).toBe(false);
    expect(scope.undo.canUndo()).toBe(false);
    expect(await scope.edits.reorder(keys.A, keys.B, 'after')).toBe(true);
    expect(map.pageMap()).toEqual(map.hostMap());
  });
});

describe('deleting', () => {
  it('takes each branch once, also when a child was selected before its parent', async () => {
    const { scope, keys } = map;
    const before = map.hostMap();
    for (const key of [keys.b1, keys.B, keys.a1]) scope.cv.selectNode(key);
    await scope.edits.deleteSelected();
    expect([...scope.mm.mindmapState.nodes.keys()]).toEqual([keys.图, keys.A]);
    expect(scope.cv.canvasState.selectedNodeIds.size).toBe(0);
    expect(map.canvas.relayout.mock.calls).toEqual([[keys.图, 'center-in-viewport']]);
    await scope.undo.undo();
    expect(map.hostMap()).toEqual(before);
    expect(map.pageMap()).toEqual(before);
  });

  it('brings back what another device had written below the node, folded as it was here', async () => {
    const { scope, keys, node } = map;
    const added = String(addChild(Number(keys.A), { title: '手机上加的' }).nodes[0]!.id);
    editNode({ id: Number(keys.a1), title: '手机上改的' });
    scope.mm.updateNode(keys.A, { collapsed: 1 });
    await scope.edits.deleteSubtree(keys.A);
    await scope.undo.undo();
    expect([node(added)?.title, node(keys.a1)?.title]).toEqual(['手机上加的', '手机上改的']);
    expect([node(keys.A)!.collapsed, map.storedNode(keys.A)!.collapsed]).toEqual([1, 0]);
  });
});

it('opens the parent of a new card, puts the card last and centres it', async () => {
  const { scope, keys, node } = map;
  scope.mm.updateNode(keys.B, { collapsed: 1 });
  const key = (await scope.edits.addChild(keys.B))!;
  expect(node(key)).toMatchObject({ title: '新节点', level: 2, sort_order: 2, node_type: 'branch' });
  expect(node(keys.B)!.collapsed).toBe(0);
  expect(map.canvas.relayout.mock.lastCall).toEqual([key, 'center-in-viewport']);
  expect(map.pageMap()).toEqual(map.hostMap());
});

it.each<[string, (map: TestMap) => Promise<unknown>, unknown]>([
  ['添加节点', ({ scope, keys }) => scope.edits.addChild(keys.A), null],
  ['删除节点', ({ scope, keys }) => scope.edits.deleteSubtree(keys.A), undefined],
  ['移动节点', ({ scope, keys }) => scope.edits.reparent(keys.A, keys.B), false],
])('says so when the host does not answer: %s', async (what, edit, refused) => {
  const before = map.hostMap();
  silenceErrors();
  map.host.intercept((channel) => {
    if (channel.startsWith('db:')) throw new Error('没连上');
  });
  expect(await edit(map)).toBe(refused);
  await map.settle();
  expect(alerts.mock.calls).toEqual([[`${what}失败: 没连上`]]);
  expect(map.pageMap()).toEqual(before);
  expect(map.scope.undo.canUndo()).toBe(false);
});

it('shows what has happened when only the answer of the host was lost', async () => {
  const { scope, keys, host, node } = map;
  silenceErrors();
  host.intercept((channel) => channel === 'db:deleteBranches' && Promise.reject(new Error('断了')));
  await scope.edits.deleteSubtree(keys.A);
  await map.settle();
  expect(node(keys.A)).toBeUndefined();
});

it('tells the editor when texts could not be saved', async () => {
  const { scope, keys, host, node } = map;
  host.fail('db:editNode');
  await expect(scope.edits.editNode(keys.A, { title: '新' })).rejects.toThrow('没连上');
  expect(node(keys.A)!.title).toBe('A');
  expect(scope.undo.canUndo()).toBe(false);
  await expect(scope.edits.editNode('999', { title: '新' })).rejects.toThrow('这个节点已经不在了');
});

it('leaves a title alone that was changed on another device and not here', async () => {
  const { scope, keys } = map;
  editNode({ id: Number(keys.A), title: '在手机上改的' });
  await scope.edits.editNode(keys.A, { title: 'A', content: '新' });
  expect(map.storedNode(keys.A)).toMatchObject({ title: '在手机上改的', content: '新' });
  // The step in between went unheard, so the map is read again.
  await map.settle();
  expect(map.pageMap()).toEqual(map.hostMap());
});

it('replaces what another device has written unheard only after telling so', async () => {
  const { scope, keys } = map;
  editNode({ id: Number(keys.A), content: '在手机上写的' });
  const save = () => scope.edits.editNode(keys.A, { content: '新' });
  await expect(save()).rejects.toThrow('这张卡刚在别处改过');
  expect(map.storedNode(keys.A)).toMatchObject({ content: '在手机上写的' });
  await map.settle();
  await save();
  expect(map.storedNode(keys.A)).toMatchObject({ content: '新' });
});

it('leaves a lecture alone that another device has written and that is still to come here', async () => {
  const { scope, keys, node } = map;
  const shown = node(keys.A)!;
  const deck = editNode({ id: Number(keys.A), description: '# 光' }).nodes[0]!.after!.description;
  await scope.load();
  const save = (texts: object) => scope.edits.editNode(keys.A, { description: '', ...texts }, shown);
  await save({ title: '甲' });
  expect(map.storedNode(keys.A)).toMatchObject({ title: '甲', description: deck });
  await expect(save({ description: '# 水' })).rejects.toThrow('这张卡刚在别处改过');
});

it('shows a map that has lost the card which was to be moved or deleted', async () => {
  const { scope, keys } = map;
  silenceErrors();
  deleteBranches(map.mindmap.id, [Number(keys.A)]);
  await scope.edits.deleteSubtree(keys.A);
  await map.settle();
  expect(map.pageMap()).toEqual(map.hostMap());
  reorder(Number(keys.b2), Number(keys.b1), 'before');
  expect(await scope.edits.reorder(keys.b2, keys.b1, 'before')).toBe(false);
  await map.settle();
  expect(map.pageMap()).toEqual(map.hostMap());
  expect(scope.undo.canUndo()).toBe(false);
});

it('folds in the database, but unfolds for a look only on this page', async () => {
  const { scope, keys, node } = map;
  await scope.edits.toggleCollapsed(keys.a1);
  expect(node(keys.a1)!.collapsed).toBe(0);
  await scope.edits.toggleCollapsed(keys.A);
  expect([node(keys.A)!.collapsed, map.storedNode(keys.A)!.collapsed]).toEqual([1, 1]);
  scope.edits.unfold(keys.A);
  expect([node(keys.A)!.collapsed, map.storedNode(keys.A)!.collapsed]).toEqual([0, 1]);

  const shown = [];
  for (const step of ['undo', 'undo', 'redo', 'redo'] as const) {
    await scope.undo[step]();
    shown.push(node(keys.A)!.collapsed);
  }
  expect(shown).toEqual([1, 0, 1, 0]);
});
