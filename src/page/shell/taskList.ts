/** The tasks of the task center, newest first. They follow the host's events as long as the component lives. */
import { createMemo, createSignal, onCleanup, onMount } from 'solid-js';
import type { Task } from '../../shared/records/task.ts';

export function createTaskList() {
  const [tasks, setTasks] = createSignal<readonly Task[]>([]);
  const [loaded, setLoaded] = createSignal(false);
  const byId = createMemo(() => new Map(tasks().map((task) => [task.id, task])));

  const change = (id: number, patch: (task: Task) => Partial<Task>) =>
    setTasks((current) => current.map((task) => (task.id === id ? { ...task, ...patch(task) } : task)));

  /** The list on its way may be older than an event, and would show an ended task as running for good. */
  const early: (() => void)[] = [];
  const afterLoad =
    <P>(apply: (payload: P) => void) =>
    (payload: P) => {
      if (loaded()) apply(payload);
      else early.push(() => apply(payload));
    };

  onMount(async () => {
    const subscriptions = [
      desktopAPI.onTaskCreated((created) => {
        if (loaded()) setTasks((current) => [created, ...current.filter(({ id }) => id !== created.id)]);
      }),
      // What the user has stopped stays stopped, whatever the host still says about it.
      desktopAPI.onTaskProgress(
        afterLoad(({ id, progress }) =>
          change(id, ({ status }) => (status === 'stopped' ? {} : { progress, status: 'running' })),
        ),
      ),
      desktopAPI.onTaskComplete(
        afterLoad(({ id, result }) =>
          change(id, () => ({ status: 'completed', result: JSON.stringify(result) })),
        ),
      ),
      desktopAPI.onTaskError(
        afterLoad(({ id, error }) =>
          change(id, ({ status }) =>
            status === 'stopped' ? {} : { status: 'failed', error_message: error },
          ),
        ),
      ),
    ];
    onCleanup(() => {
      for (const unsubscribe of subscriptions) unsubscribe();
    });
    try {
      setTasks(await desktopAPI.ai.getTasks());
    } catch (error) {
      console.error('Failed to load tasks:', error);
    }
    setLoaded(true);
    for (const apply of early) apply();
  });

  return {
    /** Newest first. An entry stays in place while its record is replaced. */
    ids: createMemo(() => tasks().map((task) => task.id)),
    find: (id: number) => byId().get(id),
    loaded,

    async stop(id: number): Promise<void> {
      try {
        await desktopAPI.ai.stopTask(id);
        // It may have come to its end before it could be stopped.
        change(id, ({ status }) => (status === 'completed' ? {} : { status: 'stopped' }));
      } catch (error) {
        console.error('Failed to stop task:', error);
      }
    },
    async remove(id: number): Promise<void> {
      try {
        await desktopAPI.ai.deleteTask(id);
        setTasks((current) => current.filter((task) => task.id !== id));
      } catch (error) {
        console.error('Failed to delete task:', error);
      }
    },
  };
}
