/** The tasks of the task center, newest first. They follow the host's events as long as the component lives. */
import { createMemo, createSignal, onCleanup, onMount } from 'solid-js';
import { EVENTS_RESUMED } from '../../bridge/webBridge.ts';
import type { TaskSummary } from '../../shared/records/task.ts';
import { createQueue } from '../ui/queue.ts';
import { hideTask } from '../workspace/runningTasks.ts';

export function createTaskList() {
  const [tasks, setTasks] = createSignal<readonly TaskSummary[]>([]);
  const [loaded, setLoaded] = createSignal(false);
  const byId = createMemo(() => new Map(tasks().map((task) => [task.id, task])));

  const change = (id: number, patch: (task: TaskSummary) => Partial<TaskSummary>) =>
    setTasks((current) => current.map((task) => (task.id === id ? { ...task, ...patch(task) } : task)));

  /** The list on its way may be older than an event, and would show an ended task as running for good. */
  let early: (() => void)[] | null = null;
  const inOrder =
    <P>(apply: (payload: P) => void) =>
    (payload: P) => {
      if (early) early.push(() => apply(payload));
      else apply(payload);
    };

  const loads = createQueue();
  const load = () =>
    loads(async () => {
      const waiting: (() => void)[] = [];
      early = waiting;
      try {
        setTasks(await desktopAPI.ai.getTasks());
      } catch (error) {
        console.error('Failed to load tasks:', error);
      }
      early = null;
      setLoaded(true);
      for (const apply of waiting) apply();
    });

  onMount(() => {
    const subscriptions = [
      desktopAPI.onTaskCreated(
        inOrder((created) =>
          setTasks((current) => [created, ...current.filter(({ id }) => id !== created.id)]),
        ),
      ),
      // What the user has stopped stays stopped, whatever the host still says about it.
      desktopAPI.onTaskProgress(
        inOrder(({ id, progress }) =>
          change(id, ({ status }) => (status === 'stopped' ? {} : { progress, status: 'running' })),
        ),
      ),
      desktopAPI.onTaskComplete(inOrder(({ id }) => change(id, () => ({ status: 'completed' })))),
      desktopAPI.onTaskError(
        inOrder(({ id, error }) =>
          change(id, ({ status }) =>
            status === 'stopped' ? {} : { status: 'failed', error_message: error },
          ),
        ),
      ),
    ];
    window.addEventListener(EVENTS_RESUMED, load);
    onCleanup(() => {
      for (const unsubscribe of subscriptions) unsubscribe();
      window.removeEventListener(EVENTS_RESUMED, load);
    });
    void load();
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
        hideTask(id);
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
