/** The tasks of the task center, newest first. They follow the host's events as long as the component lives. */
import { createMemo, createSignal, onCleanup } from 'solid-js';
import type { TaskSummary } from '../../shared/records/task.ts';
import { createActions } from '../ui/actions.ts';
import { createHostData } from '../ui/hostData.ts';
import { FINISHED_TASK_STATUSES, hideTask } from '../workspace/runningTasks.ts';

export function createTaskList() {
  const tasks = createHostData('tasks', () => desktopAPI.ai.listTaskSummaries(), {
    on: [desktopAPI.onTaskCreated, desktopAPI.onTaskComplete, desktopAPI.onTaskError],
  });
  const changes = createActions();
  /** What the user has stopped runs on for the host until the model has answered. */
  const [stoppedIds, setStoppedIds] = createSignal<readonly number[]>([]);

  const shownTask = (task: TaskSummary): TaskSummary =>
    stoppedIds().includes(task.id) && !FINISHED_TASK_STATUSES.includes(task.status)
      ? { ...task, status: 'stopped' }
      : task;
  const byId = createMemo(() => new Map(tasks()?.map((task) => [task.id, shownTask(task)])));

  onCleanup(
    desktopAPI.onTaskProgress(({ id, progress }) =>
      tasks.change((list) =>
        list.map((task) => (task.id === id ? { ...task, progress, status: 'running' } : task)),
      ),
    ),
  );

  return {
    /** An entry stays in place while its record is replaced. */
    ids: createMemo(() => tasks()?.map((task) => task.id)),
    find: (id: number) => byId().get(id),
    error: () => changes.error || tasks.error,

    stop: (id: number) =>
      changes.run('stop task', async () => {
        await desktopAPI.ai.stopTask(id);
        setStoppedIds((ids) => [...ids, id]);
        hideTask(id);
      }),
    remove: (id: number) =>
      changes.run('delete task', async () => {
        await desktopAPI.ai.deleteTask(id);
        tasks.change((list) => list.filter((task) => task.id !== id));
      }),
  };
}
