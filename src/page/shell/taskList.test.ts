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

let answerTasks: (tasks: Task[]) => void;
let list: ReturnType<typeof createTaskList>;
let dispose: () => void;
beforeEach(() => {
  const tasks = new Promise<Task[]>((resolve) => {
    answerTasks = resolve;
  });
  globalThis.desktopAPI = createDesktopApi({
    invoke: async (channel) => (channel === 'ai:getTasks' ? tasks : undefined),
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

const load = async (...tasks: Task[]) => {
  answerTasks(tasks);
  await eventually(() => expect(list.loaded()).toBe(true));
};
const states = () => list.ids().map((id) => [id, list.find(id)!.status]);

it('follows the events, the newest task first', async () => {
  await load(task(3, 'pending'), task(2, 'running'), task(1, 'running'));
  emit('task:created', task(4, 'pending'));
  emit('task:created', task(2, 'restarting'));
  emit('task:progress', { id: 3, progress: 30 });
  emit('task:complete', { id: 4, result: { nodes: [] } });
  emit('task:error', { id: 1, error: '没连上' });
  emit('task:error', { id: 9, error: '不在这里' });
  expect(states()).toEqual([
    [2, 'restarting'],
    [4, 'completed'],
    [3, 'running'],
    [1, 'failed'],
  ]);
  expect(list.find(3)!.progress).toBe(30);
  expect(list.find(1)!.error_message).toBe('没连上');

  dispose();
  expect(listeners.size).toBe(0);
});

it('keeps a task stopped that the user has stopped, whatever its end is called', async () => {
  await load(task(1, 'running'));
  noteTask(task(1, 'running'));
  await list.stop(1);
  expect(isTaskRunning()).toBe(false);
  emit('task:progress', { id: 1, progress: 80 });
  emit('task:error', { id: 1, error: 'Task aborted' });
  expect(states()).toEqual([[1, 'stopped']]);
});

it('shows the end of a task that came while the list was on its way', async () => {
  emit('task:complete', { id: 1, result: null });
  await load(task(1, 'running'));
  expect(states()).toEqual([[1, 'completed']]);
});
