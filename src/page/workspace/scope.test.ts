/*
 * Checks what reading a map again does to the page's copy. Each test opens a fresh map over the
 * test host, changes it on one side and loads. Together they hold that late, partial or failed
 * reads never replace newer content or undo history.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { openTestMap, type TestMap } from './scope.fixture.ts';

let map: TestMap;
beforeEach(async () => {
  map = await openTestMap();
});
afterEach(() => {
  vi.restoreAllMocks();
});

it('shows the newest content when an older read comes back last', async () => {
  const { scope, host, keys, node } = map;
  let letGo = () => {};
  const slow = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  let reads = 0;
  // Only the first read of the nodes waits for `slow`; the second load's read goes straight
  // through and could finish sooner.
  host.intercept((channel) => (channel === 'db:getNodes' && ++reads === 1 ? slow : undefined));
  const older = scope.load();
  await eventually(() => expect(reads).toBe(1));
  host.updateNode({ id: Number(keys.A), title: '新' });
  const newer = scope.load();
  setTimeout(letGo, 5);
  await Promise.all([older, newer]);
  expect(node(keys.A)!.title).toBe('新');
});

it('keeps undo, folding and the place of the selected card when only the content changed', async () => {
  const { scope, host, keys, node } = map;
  await scope.edits.editNode(keys.A, { title: '甲' });
  scope.mm.updateNode(keys.A, { collapsed: 1 });
  scope.cv.selectNode(keys.B);
  scope.relayout();
  const { pos_x, pos_y } = node(keys.B)!;
  // The new card goes ahead of A and B, so a fresh layout would push B down unless the selected
  // card is the anchor.
  const added = host.addNode(node(keys.图)!, '上课加的', { sort_order: -1 });

  await scope.load(undefined, { preserveUndo: true, keepViewport: true });
  expect(node(String(added.id))).toBeDefined();
  expect(node(keys.A)!.collapsed).toBe(1);
  expect(node(keys.B)).toMatchObject({ pos_x, pos_y });
  expect(scope.undo.canUndo()).toBe(true);

  // A plain load starts afresh: the fold was set only in the page's store, and `onRead` clears the
  // history without `preserveUndo`.
  await scope.load();
  expect(node(keys.A)!.collapsed).toBe(0);
  expect(scope.undo.canUndo()).toBe(false);
});

it('leaves the map and its undo history alone when it cannot be read', async () => {
  const { scope, host, keys } = map;
  await scope.edits.editNode(keys.A, { title: '甲' });
  const before = map.pageMap();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Only the edges fail, so nodes shown before both reads are in would be noticed.
  host.fail('db:getEdges');
  await scope.load();
  expect(error.mock.calls[0]![0]).toBe('Failed to load mindmap:');
  expect(map.pageMap()).toEqual(before);
  expect(scope.undo.canUndo()).toBe(true);
});
