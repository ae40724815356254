/** The one record of the AI tasks that run now. Every busy sign of the page is read from it. */
import { createSignal } from 'solid-js';
import type { TaskStatus, TaskSummary } from '../../shared/records/task.ts';
import { noteFailure } from './ownTasks.ts';

export const FINISHED_TASK_STATUSES: readonly TaskStatus[] = ['completed', 'failed', 'stopped'];

const [runningTasks, setRunningTasks] = createSignal<ReadonlyMap<number, TaskSummary>>(new Map());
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

export function isRecapRunning(mindmapId: number): boolean {
  return tasksOf(mindmapId).some((task) => task.task_type === 'recap');
}

function tasksOf(mindmapId: number): TaskSummary[] {
  return [...runningTasks().values()].filter((task) => task.mindmap_id === mindmapId);
}

export function noteTask(task: TaskSummary): void {
  if (ended.has(task.id) || FINISHED_TASK_STATUSES.includes(task.status)) return;
  setRunningTasks((tasks) => new Map(tasks).set(task.id, task));
}

/** A task that began before this page did is looked up, once. */
export async function noteProgress(id: number): Promise<void> {
  if (runningTasks().has(id) || ended.has(id) || lookedUp.has(id)) return;
  lookedUp.add(id);
  try {
    const task = await desktopAPI.ai.getTask(id);
    if (task) noteTask(task);
  } catch (error) {
    console.error('Failed to read task:', error);
  }
}

/** Takes a task off the record, and gives it when it was there. */
export function endTask(id: number): TaskSummary | undefined {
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

/** Takes the tasks off the record that have ended unheard. */
export async function endMissedTasks(): Promise<void> {
  const known = [...runningTasks().keys()];
  if (known.length === 0) return;
  try {
    const tasks = await desktopAPI.ai.listTaskSummaries();
    for (const id of known) {
      const status = tasks.find((task) => task.id === id)?.status;
      if (status && !FINISHED_TASK_STATUSES.includes(status)) continue;
      endTask(id);
      if (status === 'failed') noteFailure(id);
    }
  } catch (error) {
    console.error('Failed to read tasks:', error);
  }
}
