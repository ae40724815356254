import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createDesktopApi } from '../../shared/api/desktopApi.ts';
import type { EventChannel, EventMap } from '../../shared/api/events.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { Task, TaskStatus } from '../../shared/records/task.ts';
import { isMapBusy, noteTask } from '../workspace/runningTasks.ts';
import { createTaskList } from './taskList.ts';

const listeners = new Map<string, (payload: never) => void>();
const emit = <C extends EventChannel>(channel: C, payload: EventMap[C]) =>
  listeners.get(channel)?.(payload as never);
/** The page's tests share one record of running tasks: no other one knows this map, nor its tasks. */
const MAP = 900;
const task = (id: number, status: TaskStatus) =>
  ({ id, mindmap_id: MAP, status, progress: 0, error_message: '' }) as Task;

let stored: Task[];
let list: ReturnType<typeof createTaskList>;
let dispose: () => void;
beforeEach(() => {
  stored = [task(903, 'pending'), task(902, 'running'), task(901, 'running')];
  globalThis.desktopAPI = createDesktopApi({
    invoke: async (channel) => (channel === 'ai:listTaskSummaries' ? structuredClone(stored) : undefined),
    subscribe: (channel, listener) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
    send: () => {},
  });
  dispose = createRoot((end) => {
    list = createTaskList();
    return end;
  });
});
afterEach(() => dispose());

const shows = (...expected: [number, TaskStatus][]) =>
  eventually(() => expect(list.ids()?.map((id) => [id, list.find(id)!.status])).toEqual(expected));

it('follows the events as long as it is shown', async () => {
  await shows([903, 'pending'], [902, 'running'], [901, 'running']);
  emit('task:progress', { id: 903, progress: 30 });
  expect(list.find(903)).toMatchObject({ status: 'running', progress: 30 });
  stored = [task(904, 'pending'), task(903, 'running'), task(902, 'completed'), task(901, 'failed')];
  emit('task:created', stored[0]!);
  await shows([904, 'pending'], [903, 'running'], [902, 'completed'], [901, 'failed']);
  dispose();
  expect(listeners.size).toBe(0);
});

it('keeps a task stopped that the user has stopped, though the host waits for the model', async () => {
  await shows([903, 'pending'], [902, 'running'], [901, 'running']);
  noteTask(task(901, 'running'));
  expect(isMapBusy(MAP)).toBe(true);
  await list.stop(901);
  expect(isMapBusy(MAP)).toBe(false);
  emit('task:progress', { id: 901, progress: 80 });
  await shows([903, 'pending'], [902, 'running'], [901, 'stopped']);
  // It came to its end before it could be stopped.
  stored[2] = task(901, 'completed');
  emit('task:complete', { id: 901, result: null });
  await shows([903, 'pending'], [902, 'running'], [901, 'completed']);
});
