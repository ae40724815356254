/*
 * Runs the page's handling of host events against a real database and test host in one process. A
 * test changes the database or broadcasts an event, and `subscribeTaskEvents` carries it to the
 * record of running tasks and to the open workspaces. The checks then look at busy signs, cards,
 * selection, undo and the calls that reached the host. Reads are asynchronous, so results are
 * awaited with `eventually`, while checks made straight after a broadcast prove that the event
 * alone was enough. The registry and the task record live in their modules and outlast a test,
 * hence the cleanup and the separate ids.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { landResult } from '../../ai/landing.ts';
import { createTask } from '../../ai/tasks.ts';
import { broadcast } from '../../base/events.ts';
import { startTestHost, type TestHost } from '../../bridge/testHost.fixture.ts';
import { EVENTS_RESUMED } from '../../bridge/webBridge.ts';
import { getDatabase } from '../../db/index.ts';
import { addChild } from '../../db/maps/edits.ts';
import { createMindmap, deleteMindmap, getNode } from '../../db/maps/mindmaps.ts';
import { getTaskById, insertTask, updateTask } from '../../db/tasks.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { TaskType } from '../../shared/records/task.ts';
import { toggleTaskCenter, uiStore } from '../ui/pageSettings.ts';
import { startOwnTask } from './ownTasks.ts';
import { closeWorkspace, openWorkspace, setEditorPageShown, workspaces } from './registry.ts';
import { hideTask, isTaskRunning } from './runningTasks.ts';
import { createTestCanvas, createTestMap } from './scope.fixture.ts';
import { subscribeTaskEvents } from './taskEvents.ts';
import type { Workspace } from './workspace.ts';

let host: TestHost;
let lastTaskId = 0;
let workspace: Workspace;
let keys: ReturnType<typeof createTestMap>['keys'];

beforeEach(async () => {
  host = startTestHost();
  // The page never forgets a task that has ended, so each test has ids of its own.
  lastTaskId += 100;
  // SQLite counts on from the stored number: tasks of the first test start at 101, those of the
  // second at 201, which leaves room for 100 in each.
  getDatabase().prepare(`INSERT INTO sqlite_sequence (name, seq) VALUES ('tasks', ?)`).run(lastTaskId);
  subscribeTaskEvents();
  const map = createTestMap();
  keys = map.keys;
  workspace = openWorkspace(map.mindmap);
  // The nodes of a read are handed to the canvas's `showMap`, so without a canvas no cards would
  // appear in the store.
  workspace.attachEngine(createTestCanvas(workspace.scope));
  await shows('b2');
});
afterEach(() => {
  // Closing replaces the list by a filtered copy, so this loop still goes over the old one and
  // misses no map.
  for (const { mindmapId } of workspaces()) closeWorkspace(mindmapId);
  setEditorPageShown(false);
  vi.restoreAllMocks();
});

const titles = () => Array.from(workspace.scope.mm.mindmapState.nodes.values(), (node) => node.title);
const shows = (title: string) => eventually(() => expect(titles()).toContain(title));

/**
 * The page hears of a task made this way, unlike one from `insertTask`. `fields` comes last, so a
 * test can replace the map or the card, also by null.
 */
const start = (task_type: TaskType, fields: object = {}): number =>
  createTask({ task_type, mindmap_id: workspace.mindmapId, node_id: Number(keys.A), ...fields }).id;

/**
 * Writes the result to the database and gives back what the end event has to carry. Telling the
 * page is left to the caller, so a test can choose the event.
 */
function land(id: number, result: Record<string, unknown>) {
  const task = getTaskById(id)!;
  return landResult(task, result, task.node_id === null ? null : getNode(task.node_id));
}

/** As the host ends a task. */
function complete(id: number, result: Record<string, unknown>): void {
  // The cards must be stored and the status set before the event goes out, because the page may
  // read the map as soon as it hears of the end.
  const landing = land(id, result);
  updateTask(id, { status: 'completed' });
  broadcast('task:complete', { id, result, ...landing });
}

describe('the record of running tasks', () => {
  it('keeps a map busy until its last task has ended, without asking the host', () => {
    host.calls.length = 0;
    const [first, second] = [start('expand'), start('source_map')];
    // A task without a map makes no map busy but still counts for `isTaskRunning`, which therefore
    // stays true until this one ends as well.
    const elsewhere = start('recap', { mindmap_id: null });
    broadcast('task:progress', { id: first, progress: 10 });
    expect([workspace.busy(), workspace.sourceMapGenerating()]).toEqual([true, true]);
    broadcast('task:complete', { id: second, result: { nodes: [] } });
    expect([workspace.busy(), workspace.sourceMapGenerating()]).toEqual([true, false]);
    broadcast('task:error', { id: first, error: '停了' });
    expect([workspace.busy(), isTaskRunning()]).toEqual([false, true]);
    broadcast('task:error', { id: elsewhere, error: '停了' });
    expect(isTaskRunning()).toBe(false);
    // Progress of a task already on the record returns before any lookup, so the list stays empty.
    expect(host.calls).toEqual([]);
  });

  it('looks up a task that began before the page did, once, and forgets it for good when it ends', async () => {
    // `insertTask` only writes the row. The page first hears of these tasks through their
    // progress, as if it had been loaded after they began.
    const [early, late] = [1, 2].map(() => insertTask('recap', {}, workspace.mindmapId, null).id);
    host.calls.length = 0;
    // All three events arrive before the first lookup is answered; `lookedUp` holds the id from
    // the first one on, so one call is made.
    for (const progress of [20, 40, 60]) broadcast('task:progress', { id: early!, progress });
    await eventually(() => expect(workspace.busy()).toBe(true));
    expect(host.calls).toEqual(['ai:getTask']);
    broadcast('task:error', { id: early!, error: '停了' });

    // The answer comes when the task has ended already.
    broadcast('task:progress', { id: late!, progress: 20 });
    broadcast('task:error', { id: late!, error: '停了' });
    // This call is made after the page's own, so waiting for it gives that answer time to arrive.
    // `noteTask` must then refuse the task, because its id is in `ended`.
    await host.api.ai.getTask(late!);
    expect(workspace.busy()).toBe(false);
  });
});

it('opens the task center when a task fails that was started on this page, however early', async () => {
  let id = 0;
  vi.spyOn(host.api.ai, 'startTask').mockImplementation(async ({ task_type }) => {
    id = start(task_type);
    return getTaskById(id)!;
  });
  const begin = () => startOwnTask({ task_type: 'expand', prompt: '' });
  // Fails the latest task and tells whether the task center opened. The timeout lets pending
  // promise callbacks run first, and an opened center is closed again so that the next case starts
  // from the same state.
  const failAndLook = async (answered?: Promise<void>) => {
    broadcast('task:error', { id, error: '没有额度了' });
    await answered;
    await new Promise((resolve) => setTimeout(resolve));
    const isOpen = uiStore.showNotification;
    if (isOpen) toggleTaskCenter();
    return isOpen;
  };
  // `begin()` is not awaited here: the error is broadcast before `startOwnTask` has its answer, so
  // the failure comes before the page knows the task as its own.
  expect(await failAndLook(begin())).toBe(true);
  await begin();
  expect(await failAndLook()).toBe(true);

  await begin();
  // Hiding stands for a stop by the user, whose late error should not open anything. The task
  // after it was not begun through `startOwnTask`, so its failure stays quiet too.
  hideTask(id);
  expect(await failAndLook()).toBe(false);
  id = start('expand');
  expect(await failAndLook()).toBe(false);
});

describe('what happened while the connection was broken', () => {
  const resume = () => window.dispatchEvent(new Event(EVENTS_RESUMED));

  it('shows the map of an older data folder that was put back while the page was open', async () => {
    addChild(Number(keys.A), { title: '还没写' });
    await workspace.load();
    // Plain SQL sends no event. With the version one lower, say 7 where the page shows 8,
    // `catchUpOpenWorkspaces` expires the map without naming a version, since 7 alone would not
    // look newer.
    getDatabase().exec(`DELETE FROM nodes WHERE title = '还没写'; UPDATE mindmaps SET version = version - 1`);
    resume();
    await eventually(() => expect(titles()).not.toContain('还没写'));
  });

  it('is made up for: the map is read again if it has changed, and tasks come to their end', async () => {
    const id = start('expand');
    // Only the row changes and nothing is broadcast, so the page still counts the task as running
    // until it compares its record with the host's list.
    updateTask(id, { status: 'completed' });
    addChild(Number(keys.A), { title: '在手机上加的' });
    host.calls.length = 0;
    resume();
    await shows('在手机上加的');
    await eventually(() => expect([workspace.busy(), isTaskRunning()]).toEqual([false, false]));
    expect(host.calls.filter((channel) => channel === 'db:openMindmap')).toHaveLength(1);

    host.calls.length = 0;
    resume();
    await eventually(() => expect(host.calls).toContain('db:getMindmap'));
    // An empty job in the queue is done only after the work queued before it, so a full read that
    // was asked for would have shown up by now.
    await workspace.scope.inTurn(async () => {});
    expect(host.calls).not.toContain('db:openMindmap');
  });

  it('closes a map that was deleted', async () => {
    // The host now answers null, which closes the map. A failed read gives undefined in
    // `catchUpOpenWorkspaces` and leaves it open.
    deleteMindmap(workspace.mindmapId);
    resume();
    await eventually(() => expect(workspaces()).toEqual([]));
  });
});

describe('an answer that the host has put on the map', () => {
  const nodes = [{ title: '折射', children: [{ title: '棱镜' }] }, { title: '反射' }];

  it('is shown and highlighted, and can be undone as a whole', async () => {
    const { mm, cv, undo } = workspace.scope;
    // A is folded first, so the answer has to unfold it for its cards to be seen.
    mm.updateNode(keys.A, { collapsed: 1 });
    complete(start('expand'), { nodes });
    await shows('棱镜');
    const shown = [...mm.mindmapState.nodes.values()];
    // New cards are added at the end of the store, each parent followed by its children, which
    // puts 棱镜 between the two upper cards.
    const made = shown.slice(-3);
    expect(made.map((node) => node.title)).toEqual(['折射', '棱镜', '反射']);
    expect([...cv.canvasState.highlightedNodeIds]).toEqual(made.map((node) => String(node.id)));
    // The new cards are there to be seen, each in a place of its own.
    expect(mm.mindmapState.nodes.get(keys.A)!.collapsed).toBe(0);
    expect(new Set(shown.map((node) => `${node.pos_x},${node.pos_y}`)).size).toBe(shown.length);
    await undo.undo();
    // Six is the map as it was made: the root, A, a1, B, b1 and b2. One undo removes all three
    // cards and empties the history, so the answer was a single step.
    expect(titles()).toHaveLength(6);
    expect(undo.canUndo()).toBe(false);
  });

  it('is highlighted, too, on an open map that is shown only later', async () => {
    const { mindmap, keys } = createTestMap();
    // This map has no canvas yet and so has not been read; `showAnswer` then keeps only the marks,
    // which must fit the cards that come later.
    const later = openWorkspace(mindmap).scope;
    complete(start('expand', { mindmap_id: mindmap.id, node_id: Number(keys.A) }), {
      nodes: [{ title: '折射' }],
    });
    await eventually(() => expect(later.cv.canvasState.highlightedNodeIds.size).toBe(1));
    workspaces().at(-1)!.attachEngine(createTestCanvas(later));
    await later.inTurn(async () => {});
    const marked = [...later.cv.canvasState.highlightedNodeIds];
    expect(marked.map((key) => later.mm.mindmapState.nodes.get(key)?.title)).toEqual(['折射']);
  });

  it.each([
    ['who has asked here', true, null, '折射'],
    ['who has turned to another card', true, 'B', 'B'],
    ['who has asked nothing', false, null, undefined],
  ])('takes %s to what is expected', async (_, isAsked, next, selected) => {
    const { cv, mm } = workspace.scope;
    cv.selectNode(keys.A);
    const id = start('expand');
    if (isAsked) {
      // Hands out the task that exists already, so that `startOwnTask` takes this very id for the
      // page's own.
      vi.spyOn(host.api.ai, 'startTask').mockImplementation(async () => getTaskById(id)!);
      await startOwnTask({ task_type: 'expand', prompt: '' });
    }
    cv.clearSelection();
    if (next) cv.selectNode(keys[next as 'B']);
    const placeOf = (key: string) => mm.mindmapState.nodes.get(key)!.pos_y;
    // New cards below A would push B down in a fresh layout; the place is kept to show that a
    // selected B does not move.
    const place = placeOf(keys.B);
    complete(id, { nodes });
    await shows('棱镜');
    // Whoever reads there goes on reading.
    if (next) expect(placeOf(keys.B)).toBe(place);
    const titles = Array.from(cv.canvasState.selectedNodeIds, (key) => mm.mindmapState.nodes.get(key)?.title);
    expect(titles).toEqual(selected ? [selected] : []);
    expect(cv.canvasState.news).toBe('AI 新增了 3 张卡片：《折射》、《棱镜》、《反射》');
  });

  it('counts once, also when the page has heard of the change before', async () => {
    const id = start('correct');
    const landing = land(id, { title: '甲', description: '# 新' });
    const { mindmap_id, version } = landing.change!;
    // The same change with the same version arrives twice, here and with the end of the task.
    // Applied twice it would leave a second undo step behind.
    broadcast('mindmap:nodes-changed', { mindmap_id, version, change: landing.change });
    broadcast('task:complete', { id, result: {}, ...landing });
    await shows('甲');
    await workspace.scope.undo.undo();
    expect(titles()).toContain('A');
    expect(workspace.scope.undo.canUndo()).toBe(false);
  });

  it('that is a whole map opens it, but takes nobody away from another one', async () => {
    const generate = (mindmap_id: number | null) =>
      complete(start('generate', { prompt: '量子', mindmap_id, node_id: null }), { nodes });
    const opened = () => workspaces().map((each) => [each.title(), each.active()]);
    setEditorPageShown(true);
    // With the editor page shown, a new map is opened only if its task belongs to the map in
    // front. With the page hidden, as at the end, it is opened even without one.
    generate(null);
    expect(opened()).toEqual([['图', true]]);
    generate(workspace.mindmapId);
    expect(opened()).toEqual([
      ['图', false],
      ['量子', true],
    ]);
    setEditorPageShown(false);
    generate(null);
    expect(opened()).toHaveLength(3);
  });
});

describe('what another device changes', () => {
  it('shows at once, whatever the way it is made', async () => {
    const { db } = host.api;
    await db.addChild(Number(keys.A), { title: '一' });
    await shows('一');
    const many = Array.from({ length: 120 }, (_, i) => ({ title: `多 ${i}` }));
    const { change } = land(start('expand'), { nodes: many });
    // The event carries a version but no change, so the page has to fetch the cards itself. 多 119
    // is the last of the 120, counted from 0.
    broadcast('mindmap:nodes-changed', { mindmap_id: workspace.mindmapId, version: change!.version });
    await shows('多 119');
    await db.createNode({ mindmap_id: workspace.mindmapId, parent_id: Number(keys.A), title: '单' });
    await shows('单');
  });

  it('leaves the undo history alone, also when nothing is where it was', async () => {
    const { edits, undo } = workspace.scope;
    await edits.editNode(keys.A, { title: '甲' });
    await host.api.db.editNode({ id: Number(keys.B), title: '乙' });
    await shows('乙');
    host.calls.length = 0;
    broadcast('mindmap:nodes-changed', { mindmap_id: workspace.mindmapId, restructured: true });
    // `onRead` clears the history, if at all, before the model steps catch up, so once this call
    // is seen the check below cannot come too early.
    await eventually(() => expect(host.calls).toContain('db:modelSteps'));
    expect(undo.canUndo()).toBe(true);
  });

  it('is not asked for when the map is not open', () => {
    host.calls.length = 0;
    const { id } = createMindmap({ title: '别的' });
    // Nothing is awaited: the event must be dropped at once, without a call to the host.
    broadcast('mindmap:nodes-changed', { mindmap_id: id });
    expect(host.calls).toEqual([]);
  });
});
