import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestHost, type TestHost } from '../../bridge/testHost.fixture.ts';
import { createMindmap } from '../../db/maps/mindmaps.ts';
import { readSetting, writeSetting } from '../../db/settings.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import {
  activateWorkspace,
  activeWorkspaceId,
  closeWorkspace,
  openWorkspace,
  restoreOpenWorkspaces,
  setEditorPageShown,
  workspaces,
} from './registry.ts';
import { createTestCanvas } from './scope.fixture.ts';

let host: TestHost;
let a: Mindmap;
let b: Mindmap;
let c: Mindmap;
beforeEach(() => {
  host = startTestHost();
  [a, b, c] = ['甲', '乙', '丙'].map((title) => createMindmap({ title })) as [Mindmap, Mindmap, Mindmap];
});
afterEach(() => {
  for (const { mindmapId } of workspaces()) closeWorkspace(mindmapId);
  setEditorPageShown(false);
  vi.restoreAllMocks();
});

const openIds = () => workspaces().map((workspace) => workspace.mindmapId);
const saved = () => eventually(() => expect(readSetting('open_workspaces')).toEqual(state()));
const state = () => ({ ids: openIds(), activeId: activeWorkspaceId() });

it('opens each map once, and closing the active one goes to the last that is left', async () => {
  for (const map of [a, b, c, b]) openWorkspace(map);
  expect(state()).toEqual({ ids: [a.id, b.id, c.id], activeId: b.id });
  await saved();
  closeWorkspace(a.id);
  expect(state()).toEqual({ ids: [b.id, c.id], activeId: b.id });
  closeWorkspace(b.id);
  expect(state()).toEqual({ ids: [c.id], activeId: c.id });
  closeWorkspace(c.id);
  expect(state()).toEqual({ ids: [], activeId: null });
  await saved();
});

it('puts only the active map in front, and only while the editor page is shown', () => {
  const [first, second] = [openWorkspace(a), openWorkspace(b)];
  const inFront = () => [first, second].map((workspace) => workspace.scope.foreground());
  expect(inFront()).toEqual([false, false]);
  setEditorPageShown(true);
  expect(inFront()).toEqual([false, true]);
  activateWorkspace(a.id);
  expect(inFront()).toEqual([true, false]);
  closeWorkspace(a.id);
  expect(inFront()).toEqual([false, true]);
  setEditorPageShown(false);
  expect(inFront()).toEqual([false, false]);
});

it.each([
  ['the saved map', () => ({ ids: [a.id, 99, c.id], activeId: c.id }), () => [[a.id, c.id], c.id]],
  [
    'the first when that one is gone',
    () => ({ ids: [b.id, a.id], activeId: 99 }),
    () => [[b.id, a.id], b.id],
  ],
  ['none when all are gone', () => ({ ids: [98, 99], activeId: 98 }), () => [[], null]],
])('restores the open maps and activates %s', async (_, before, after) => {
  writeSetting('open_workspaces', before());
  await restoreOpenWorkspaces();
  expect([openIds(), activeWorkspaceId()]).toEqual(after());
  await saved();
});

it('reads a map once, when it is first shown', async () => {
  const read = vi.spyOn(host.api.db, 'openMindmap');
  const readIds = () => read.mock.calls.map(([id]) => id);
  writeSetting('open_workspaces', { ids: [a.id, b.id, c.id], activeId: b.id });
  await restoreOpenWorkspaces();
  const show = async (index: number) => {
    const workspace = workspaces()[index]!;
    activateWorkspace(workspace.mindmapId);
    workspace.attachEngine(createTestCanvas(workspace.scope));
    await workspace.scope.inTurn(async () => {});
  };
  await show(1);
  expect(readIds()).toEqual([b.id]);
  await show(2);
  activateWorkspace(b.id);
  await workspaces()[1]!.scope.inTurn(async () => {});
  expect(readIds()).toEqual([b.id, c.id]);
});
