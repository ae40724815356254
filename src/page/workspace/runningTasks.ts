/** The one record of the AI tasks that run now. Every busy sign of the page is read from it. */
import { createSignal } from 'solid-js';
import type { Task, TaskStatus } from '../../shared/records/task.ts';

export const FINISHED_TASK_STATUSES: readonly TaskStatus[] = ['completed', 'failed', 'stopped'];

const [runningTasks, setRunningTasks] = createSignal<ReadonlyMap<number, Task>>(new Map());
/** An event that was looked up must not bring back a task whose end came meanwhile. */
const ended = new Set<number>();
const lookedUp = new Set<number>();

export const isTaskRunning = () => runningTasks().size > 0;

export function isMapBusy(mindmapId: number): boolean {
  return tasksOf(mindmapId).length > 0;
}

export function isSourceMapGenerating(mindmapId: number): boolean {
  return tasksOf(mindmapId).some((task) => task.task_type === 'source_map');
}

function tasksOf(mindmapId: number): Task[] {
  return [...runningTasks().values()].filter((task) => task.mindmap_id === mindmapId);
}

export function noteTask(task: Task): void {
  if (ended.has(task.id) || FINISHED_TASK_STATUSES.includes(task.status)) return;
  setRunningTasks((tasks) => new Map(tasks).set(task.id, task));
}

/** A task that began before this page did is looked up once: the list brings every result of a week. */
export async function noteProgress(id: number): Promise<void> {
  if (runningTasks().has(id) || ended.has(id) || lookedUp.has(id)) return;
  lookedUp.add(id);
  const task = await findTaskById(id);
  if (task) noteTask(task);
}

/** Whether the end of a task has been told already. */
export function hasEnded(id: number): boolean {
  return ended.has(id);
}

/** Takes a task off the record, and gives it when it was there. */
export function endTask(id: number): Task | undefined {
  ended.add(id);
  const task = runningTasks().get(id);
  hideTask(id);
  return task;
}

/** For a task that the user has stopped: the host tells of its end only when the model has answered. */
export function hideTask(id: number): void {
  if (!runningTasks().has(id)) return;
  setRunningTasks((tasks) => new Map([...tasks].filter(([each]) => each !== id)));
}

/** Takes the tasks off the record that have ended unheard; gives their rows. */
export async function endMissedTasks(): Promise<Task[]> {
  const known = [...runningTasks().keys()];
  const tasks = known.length > 0 ? await readTasks() : null;
  if (!tasks) return [];
  const running = new Set(
    tasks.filter(({ status }) => !FINISHED_TASK_STATUSES.includes(status)).map(({ id }) => id),
  );
  const missed = known.filter((id) => !running.has(id) && endTask(id));
  return tasks.filter(({ id }) => missed.includes(id));
}

export async function findTaskById(id: number): Promise<Task | null> {
  return (await readTasks())?.find((task) => task.id === id) ?? null;
}

async function readTasks(): Promise<Task[] | null> {
  try {
    return await desktopAPI.ai.getTasks();
  } catch (error) {
    console.error('Failed to read task:', error);
    return null;
  }
}
