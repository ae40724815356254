/*
 * Takes the recap dialog through a whole recap, from the first press to the undo, on a test map
 * with a fake model provider. The helpers wait with eventually, as what the host does reaches the
 * dialog some time after a press.
 */
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../../../../fakes/modelProvider.ts';
import { eventually } from '../../../shared/eventually.fixture.ts';
import { buttonNamed } from '../../ui/hands.fixture.ts';
import { openTestMap, type TestMap } from '../../workspace/scope.fixture.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { RecapDialog } from './RecapDialog.tsx';

let model: FakeModelProvider;
let map: TestMap;
/**
 * Does nothing at first, so that open can call it before anything is rendered.
 */
let close = () => {};
beforeEach(async () => {
  model = await startModelProvider();
  map = await openTestMap();
  await desktopAPI.settings.saveProvider(fakeProvider(model));
});
afterEach(() => {
  close();
  return model.close();
});

/**
 * Takes the former dialog away first, so that the new one can show only what outlives the
 * component, not its signals.
 */
function open(): void {
  close();
  const ws = { mindmapId: map.mindmap.id, scope: map.scope } as Workspace;
  close = render(() => <RecapDialog ws={ws} onClose={() => {}} />, document.body);
}
const text = () => document.querySelector('[role="dialog"]')!.textContent!;
const shows = (expected: string) => eventually(() => expect(text()).toContain(expected));
const press = (name: string) => eventually(() => buttonNamed(name).click());

it('leads from a recap that was stopped to a new one, and adds a missing point below the root', async () => {
  const { 图: root, A, B } = map.keys;
  // The missing point names a place that is not in the map, so it has to end up below the root.
  const plan = {
    moves: [{ node_id: Number(B), to_parent: Number(A), reason: '判据 4' }],
    gaps: [{ title: '缺的', why: '接不上', under: '哪里都不是' }],
  };
  // The model stays silent until this is called, so that the first recap can be stopped and the
  // second seen running.
  let answer = () => {};
  const answered = new Promise((resolve) => (answer = () => resolve(plan)));
  model.answer = () => answered;
  open();
  await shows('这张图有 6 个节点，最深到第 2 层，其中 0 个嵌在第 5 层及以下。');
  await press('开始整理');
  await press('中止整理');
  await shows('复盘已中止');
  open();
  await shows('整理没能跑完。');
  await press('再整理一次');
  await press('开始整理');
  await shows('正在一轮一轮整理');
  answer();
  await shows('整理好了，《图》已经换成新的层级');
  expect(text()).toContain('挪过位置1 处');
  await press('加进导图');
  await shows('已加进导图');
  const added = [...map.scope.mm.mindmapState.nodes.values()].at(-1)!;
  expect(added).toMatchObject({ title: '缺的', content: '接不上', parent_id: Number(root), level: 1 });
  open();
  await shows('已加进导图');

  expect(text()).toContain('不合意就在图上撤销');
  // The newest step is undone first; the hint has to go once the recap itself is taken back.
  for (const _ of ['the added point', 'the recap']) await map.scope.undo.undo();
  expect(text()).not.toContain('撤销');
});

it('tells why a recap can not begin', async () => {
  await desktopAPI.settings.deleteProvider(1);
  open();
  await press('开始整理');
  await shows('整理没能跑完。');
  expect(document.querySelector('[role="dialog"] [role="alert"]')!.textContent).not.toBe('');
});
