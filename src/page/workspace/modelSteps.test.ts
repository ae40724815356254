import { beforeEach, expect, it } from 'vitest';
import { announceChange } from '../../db/maps/announce.ts';
import { editNode } from '../../db/maps/edits.ts';
import { keepModelStep } from '../../db/maps/modelSteps.ts';
import { rearrange } from '../../db/maps/rearrange.ts';
import { applyNodeChangesWithUndo } from '../../maps/nodeChanges.ts';
import { createTestCanvas, openTestMap, type TestMap } from './scope.fixture.ts';
import { createWorkspaceScope } from './scope.ts';

let map: TestMap;
beforeEach(async () => {
  map = await openTestMap();
});

/** What a model has made of a talk. */
const file = (title: string) => {
  const { A } = map.keys;
  const proposals = [
    { type: 'create' as const, title: `${title}一`, parentId: Number(A) },
    { type: 'create' as const, title: `${title}二`, parentTitle: `${title}一` },
  ];
  return applyNodeChangesWithUndo(map.mindmap.id, proposals, new Map());
};

/** Hangs all cards below the root, the last one first. */
function recap(): void {
  const { nodes } = map.hostMap();
  const root = Number(map.keys.图);
  const others = nodes.filter(({ id }) => id !== root).toReversed();
  const place = { parent_id: root, level: 1, node_type: 'leaf' as const };
  const { change } = rearrange(map.mindmap.id, [
    nodes.find(({ id }) => id === root)!,
    ...others.map(({ id, title }, sort_order) => ({ ...place, id, title, sort_order })),
  ]);
  keepModelStep(change);
}

/** The same map on a page that is opened now. */
async function openAgain() {
  const scope = createWorkspaceScope();
  scope.attachCanvas(createTestCanvas(scope));
  await scope.load(map.mindmap);
  await scope.modelSteps.catchUp();
  return scope;
}

it('takes back what a model has done while the page was open, one press for each step, and does it again', async () => {
  const { scope, keys } = map;
  await scope.edits.editNode(keys.B, { title: '乙' });
  const states = [map.hostMap()];
  for (const step of [() => file('甲'), recap]) {
    step();
    states.push(map.hostMap());
    await scope.load(undefined, { preserveUndo: true });
    await scope.modelSteps.catchUp();
    expect(map.pageMap()).toEqual(map.hostMap());
  }
  for (const expected of [states[1], states[0]]) {
    await scope.undo.undo();
    expect([map.hostMap(), map.pageMap()]).toEqual([expected, expected]);
  }
  await scope.undo.undo();
  expect(map.node(keys.B)!.title).toBe('B');
  for (const expected of states) {
    await scope.undo.redo();
    expect([map.hostMap(), map.pageMap()]).toEqual([expected, expected]);
  }
});

it('takes back what was done while no page was open, unless the map was changed since', async () => {
  const before = map.hostMap();
  file('甲');
  const { version } = file('乙');
  for (const collapsed of [1, 0]) editNode({ id: Number(map.keys.A), collapsed });
  const scope = await openAgain();
  expect(scope.modelSteps.canTakeBack(version)).toBe(true);
  await scope.modelSteps.takeBack(version);
  expect(scope.modelSteps.canTakeBack(version)).toBe(false);
  await scope.undo.undo();
  expect(map.hostMap()).toEqual(before);
  expect(scope.undo.canUndo()).toBe(false);

  file('丙');
  announceChange(editNode({ id: Number(map.keys.A), title: '后来改的' }));
  expect((await openAgain()).undo.canUndo()).toBe(false);
});

it('takes back what a model has done, and leaves what was written by hand since', async () => {
  const { scope, keys } = map;
  const before = map.hostMap();
  const { version } = file('甲');
  await scope.load(undefined, { preserveUndo: true });
  await scope.modelSteps.catchUp();
  await scope.edits.editNode(keys.B, { content: '我的笔记' });
  await scope.modelSteps.takeBack(version);
  expect(map.hostMap().nodes.map(({ title }) => title)).toEqual(before.nodes.map(({ title }) => title));
  expect(map.node(keys.B)!.content).toBe('我的笔记');
  await scope.undo.undo();
  expect([map.hostMap(), map.pageMap()]).toEqual([before, before]);
});
