import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createDesktopApi } from '../../shared/api/desktopApi.ts';
import type { EventChannel, EventMap } from '../../shared/api/events.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { Task, TaskStatus } from '../../shared/records/task.ts';
import { isTaskRunning, noteTask } from '../workspace/runningTasks.ts';
import { createTaskList } from './taskList.ts';

const listeners = new Map<string, (payload: never) => void>();
const emit = <C extends EventChannel>(channel: C, payload: EventMap[C]) =>
  listeners.get(channel)?.(payload as never);
const task = (id: number, status: TaskStatus) => ({ id, status, progress: 0, error_message: '' }) as Task;

let stored: Task[];
let list: ReturnType<typeof createTaskList>;
let dispose: () => void;
beforeEach(() => {
  stored = [task(3, 'pending'), task(2, 'running'), task(1, 'running')];
  globalThis.desktopAPI = createDesktopApi({
    invoke: async (channel) => (channel === 'ai:getTasks' ? structuredClone(stored) : undefined),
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
  await shows([3, 'pending'], [2, 'running'], [1, 'running']);
  emit('task:progress', { id: 3, progress: 30 });
  expect(list.find(3)).toMatchObject({ status: 'running', progress: 30 });
  stored = [task(4, 'pending'), task(3, 'running'), task(2, 'completed'), task(1, 'failed')];
  emit('task:created', stored[0]!);
  await shows([4, 'pending'], [3, 'running'], [2, 'completed'], [1, 'failed']);
  dispose();
  expect(listeners.size).toBe(0);
});

it('keeps a task stopped that the user has stopped, though the host waits for the model', async () => {
  await shows([3, 'pending'], [2, 'running'], [1, 'running']);
  noteTask(task(1, 'running'));
  await list.stop(1);
  expect(isTaskRunning()).toBe(false);
  emit('task:progress', { id: 1, progress: 80 });
  await shows([3, 'pending'], [2, 'running'], [1, 'stopped']);
  // It came to its end before it could be stopped.
  stored[2] = task(1, 'completed');
  emit('task:complete', { id: 1, result: null });
  await shows([3, 'pending'], [2, 'running'], [1, 'completed']);
});
