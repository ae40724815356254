/** Where the host's events reach the open maps. */
import { EVENTS_RESUMED } from '../../bridge/webBridge.ts';
import type { Task } from '../../shared/records/task.ts';
import { catchUpOpenWorkspaces, closeDeletedWorkspaces, findWorkspace } from './registry.ts';
import { endMissedTasks, endTask, findTaskById, hasEnded, noteProgress, noteTask } from './runningTasks.ts';
import { CONTENT_ONLY } from './scope.ts';
import { applyTaskResult } from './taskResults.ts';

/** To be called once, before anything else of the page starts: the subscriptions last as long as the page. */
export function subscribeTaskEvents(): void {
  desktopAPI.onTaskCreated(noteTask);
  desktopAPI.onTaskProgress(({ id }) => void noteProgress(id));
  desktopAPI.onTaskError(({ id }) => endTask(id));
  desktopAPI.onTaskComplete(async ({ id, result }) => {
    if (hasEnded(id)) return;
    const task = endTask(id) ?? (await findTaskById(id));
    if (task) await handleResult(task, result);
  });
  desktopAPI.onMindmapNodesChanged(({ mindmap_id, restructured }) => {
    void findWorkspace(mindmap_id)?.load(undefined, restructured ? {} : CONTENT_ONLY);
  });
  desktopAPI.onMindmapListChanged(() => void closeDeletedWorkspaces());
  window.addEventListener(EVENTS_RESUMED, () => void catchUp());
  // Nobody tells of edits on other devices; whoever comes back sees them.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void catchUpOpenWorkspaces();
  });
}

async function handleResult(task: Task, result: unknown): Promise<void> {
  try {
    await applyTaskResult(task, result);
  } catch (error) {
    console.error('Failed to handle task completion:', error);
  }
}

/** Results that came while the connection was broken are in the tasks' rows. */
async function catchUp(): Promise<void> {
  await catchUpOpenWorkspaces();
  for (const task of await endMissedTasks()) {
    if (task.status === 'completed') await handleResult(task, JSON.parse(task.result));
  }
}
