import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestMap, type TestMap } from './scope.fixture.ts';

let map: TestMap;
beforeEach(async () => {
  map = await openTestMap();
});
afterEach(() => {
  vi.restoreAllMocks();
});

it('undoes a chain of edits to exactly the map that was there, and redoes it', async () => {
  const { scope, keys, host } = map;
  const { edits, undo } = scope;
  const states = [map.hostMap()];
  const work = [
    () => edits.reparent(keys.a1, keys.B),
    () => edits.deleteSubtree(keys.A),
    () => edits.addChild(keys.B),
    () => edits.reorder(keys.b2, keys.b1, 'before'),
    () => edits.editNode(keys.B, { title: '乙', description: '一段话' }),
    () => edits.deleteSubtree(keys.B),
  ];
  for (const edit of work) {
    await edit();
    states.push(map.hostMap());
  }
  for (const expected of states.slice(0, -1).reverse()) {
    await undo.undo();
    expect(map.hostMap()).toEqual(expected);
    expect(map.pageMap()).toEqual(expected);
    for (const { parent_id } of host.nodes.values()) {
      if (parent_id !== null) expect(host.nodes.has(parent_id)).toBe(true);
    }
  }
  expect(undo.canUndo()).toBe(false);
  for (const expected of states.slice(1)) {
    await undo.redo();
    expect(map.hostMap()).toEqual(expected);
    expect(map.pageMap()).toEqual(expected);
  }
  expect(undo.canRedo()).toBe(false);
});

it('keeps an answer that came after the question when the question is undone and redone', async () => {
  const { scope, keys, host } = map;
  const key = (await scope.edits.addChild(keys.A, {
    title: '为什么？',
    content: '原文',
    from_question: true,
  }))!;
  const answer = '{"__deck":1,"slides":[]}';
  const asked = host.updateNode({ id: Number(key), description: answer });
  const below = host.addNode(asked, '展开的');
  await scope.load(undefined, { preserveUndo: true, keepViewport: true });
  const before = map.hostMap();

  await scope.undo.undo();
  expect(host.nodes.has(below.id)).toBe(false);
  await scope.undo.redo();
  expect(map.node(key)?.description).toBe(answer);
  expect(map.hostMap()).toEqual(before);
  expect(map.pageMap()).toEqual(before);
});

it.each([
  ['first', 1],
  ['later', 2],
])('leaves a step to be tried again when its %s call fails', async (_, nth) => {
  const { scope, keys, host } = map;
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const start = map.hostMap();
  await scope.edits.reorder(keys.b2, keys.b1, 'before');
  await scope.edits.reorder(keys.B, keys.A, 'before');
  const before = map.hostMap();
  host.fail('db:updateNode', nth);
  await scope.undo.undo();
  await map.settle();
  expect(error.mock.calls[0]![0]).toBe('[undo] failed to restore sort_order in DB:');
  expect(map.hostMap()).toEqual(before);
  expect(map.pageMap()).toEqual(before);
  expect(scope.undo.canRedo()).toBe(false);

  host.intercept(() => {});
  await scope.undo.undo();
  await scope.undo.undo();
  expect(map.hostMap()).toEqual(start);
});

it('is not stuck for ever on a node that another device has deleted', async () => {
  const { scope, keys, host } = map;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await scope.edits.editNode(keys.B, { title: '乙' });
  await scope.edits.editNode(keys.a1, { title: '甲一' });
  await host.api.db.deleteNode(Number(keys.a1));
  for (let i = 0; i < 3; i++) await scope.undo.undo();
  expect(map.node(keys.a1)).toBeUndefined();
  expect(map.node(keys.B)!.title).toBe('B');
});

it('holds a second step until the first is done', async () => {
  const { scope, keys } = map;
  const start = map.hostMap();
  void scope.edits.reparent(keys.A, keys.B);
  void scope.edits.deleteSubtree(keys.A);
  void scope.undo.undo();
  await scope.undo.undo();
  expect(map.hostMap()).toEqual(start);
});

it('undoes the newest AI turn as a whole, and no earlier one', async () => {
  const { scope, keys, node } = map;
  const { undo, edits } = scope;
  expect(undo.pushAiTurnMarker(7)).toBe(7);
  await edits.editNode(keys.A, { title: '甲' });
  expect(undo.pushAiTurnMarker()).toBe(8);
  await edits.editNode(keys.B, { title: '乙' });
  await edits.editNode(keys.b1, { title: '乙一' });

  await undo.undoAiTurn(7);
  expect(node(keys.b1)!.title).toBe('乙一');
  await undo.undoAiTurn(8);
  expect([keys.A, keys.B, keys.b1].map((key) => node(key)!.title)).toEqual(['甲', 'B', 'b1']);
  await undo.undoAiTurn(7);
  expect(node(keys.A)!.title).toBe('A');
  expect(undo.canUndo()).toBe(false);
});
