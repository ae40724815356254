import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { addChild, deleteBranches, editNode, moveBranch, reorder } from '../../db/maps/edits.ts';
import { mapStep } from '../../db/maps/rows.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { content, createTestCanvas, openTestMap, type TestMap } from './scope.fixture.ts';
import { createWorkspaceScope } from './scope.ts';

let map: TestMap;
beforeEach(async () => {
  map = await openTestMap();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('shows the newest content when an older read comes back last', async () => {
  const { scope, host, keys, node } = map;
  let letGo = () => {};
  const slow = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  let reads = 0;
  host.intercept((channel) => (channel === 'db:openMindmap' && ++reads === 1 ? slow : undefined));
  const older = scope.load();
  await eventually(() => expect(reads).toBe(1));
  editNode({ id: Number(keys.A), title: '新' });
  const newer = scope.load();
  setTimeout(letGo, 5);
  await Promise.all([older, newer]);
  expect(node(keys.A)!.title).toBe('新');
});

it('keeps undo, folding and the place of the selected card when only the content changed', async () => {
  const { scope, keys, node } = map;
  await scope.edits.editNode(keys.A, { title: '甲' });
  scope.mm.updateNode(keys.A, { collapsed: 1 });
  scope.cv.selectNode(keys.B);
  scope.relayout();
  const { pos_x, pos_y } = node(keys.B)!;
  const added = addChild(Number(keys.图), { title: '上课加的' }).nodes[0]!;
  reorder(added.id, Number(keys.A), 'before');

  await scope.load(undefined, { preserveUndo: true, keepViewport: true });
  expect(node(String(added.id))).toBeDefined();
  expect(node(keys.A)!.collapsed).toBe(1);
  expect(node(keys.B)).toMatchObject({ pos_x, pos_y });
  expect(scope.undo.canUndo()).toBe(true);

  await scope.load();
  expect(node(keys.A)!.collapsed).toBe(0);
  expect(scope.undo.canUndo()).toBe(false);
});

it('leaves the map and its undo history alone when it cannot be read', async () => {
  const { scope, host, keys } = map;
  await scope.edits.editNode(keys.A, { title: '甲' });
  const before = map.pageMap();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  host.fail('db:openMindmap');
  await scope.load();
  expect(error.mock.calls[0]![0]).toBe('Failed to load mindmap:');
  expect(map.pageMap()).toEqual(before);
  expect(scope.undo.canUndo()).toBe(true);
});

describe('a change that another device makes', () => {
  it('shows without a reading of the map, and leaves undo, folding and selection alone', async () => {
    const { scope, keys, host, node } = map;
    await scope.edits.editNode(keys.A, { title: '甲' });
    scope.mm.updateNode(keys.B, { collapsed: 1 });
    scope.cv.selectNode(keys.a1);
    scope.cv.selectNode(keys.b1);
    host.calls.length = 0;
    const changes = [
      editNode({ id: Number(keys.B), collapsed: 0, title: '乙' }),
      moveBranch(Number(keys.A), Number(keys.b2)),
      deleteBranches(map.mindmap.id, [Number(keys.b1)]),
    ];
    for (const change of changes) await scope.follow(change);
    expect(map.pageMap()).toEqual(map.hostMap());
    expect(node(keys.B)).toMatchObject({ collapsed: 1, title: '乙' });
    expect([...scope.cv.canvasState.selectedNodeIds]).toEqual([keys.a1]);
    expect(host.calls).toEqual([]);
    expect(scope.undo.canUndo()).toBe(true);
  });

  it('may have touched a card more than once', async () => {
    const [root, a, b1] = [map.keys.图, map.keys.A, map.keys.b1].map(Number) as [number, number, number];
    const change = mapStep(map.mindmap.id, () => {
      const added = addChild(root, { title: '新' });
      const parts = [
        added,
        editNode({ id: Number(map.keys.a1), title: '甲一' }),
        moveBranch(a, b1),
        moveBranch(a, added.nodes[0]!.id),
        moveBranch(added.nodes[0]!.id, b1),
      ];
      return { nodes: parts.flatMap((part) => part.nodes), edges: parts.flatMap((part) => part.edges) };
    });
    await map.scope.follow(change);
    expect(map.node(map.keys.a1)).toMatchObject({ title: '甲一', level: 5 });
    expect(map.pageMap()).toEqual(map.hostMap());
  });

  it('is not taken in twice, and one that went unheard is made up for', async () => {
    const { scope, keys, host } = map;
    const first = editNode({ id: Number(keys.A), title: '一' });
    const second = editNode({ id: Number(keys.A), title: '二' });
    const third = addChild(Number(keys.A), { title: '三' });
    await scope.follow(second);
    await scope.follow(first);
    await scope.follow(third);
    await map.settle();
    expect(map.pageMap()).toEqual(map.hostMap());
    host.calls.length = 0;
    await scope.catchUp();
    expect(host.calls).toEqual([]);
  });

  it.each([1, 2])('leaves both with the same map, however their edits cross (%i)', async (seed) => {
    vi.stubGlobal('alert', () => {});
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const other = createWorkspaceScope();
    other.attachCanvas(createTestCanvas(other));
    await other.load(map.mindmap);
    const devices = [map.scope, other];
    desktopAPI.onMindmapNodesChanged(({ change }) =>
      devices.forEach((device) => void device.follow(change!)),
    );
    const random = numbersFrom(seed);
    const someTime = () => new Promise((resolve) => setTimeout(resolve, random(3)));
    map.host.intercept(() => random(3) === 0 && someTime());

    for (let i = 0; i < 100; i++) {
      const { edits, undo, mm } = devices[random(2)]!;
      const keys = [...mm.mindmapState.nodes.keys()];
      const [one, two] = [keys[random(keys.length)]!, keys[random(keys.length)]!];
      const edit = [
        () => edits.addChild(one),
        () => edits.addChild(two),
        () => edits.reparent(one, two),
        () => edits.reorder(one, two, 'before'),
        () => one !== map.keys.图 && edits.deleteSubtree(one),
        () => edits.editNode(one, { title: `${i}` }).catch(() => {}),
        undo.undo,
        undo.undo,
        undo.redo,
      ][random(9)]!();
      if (random(3) === 0) await edit;
    }
    for (const { inTurn } of devices) await inTurn(async () => {});
    await eventually(() => {
      for (const { mm } of devices) {
        const { nodes, edges } = mm.mindmapState;
        expect(content(nodes.values(), edges.values())).toEqual(map.hostMap());
      }
    });
  });
});

/** Chance that can be repeated: each call gives a whole number below the given one. */
function numbersFrom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}
