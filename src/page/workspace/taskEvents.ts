/** Where the host's events reach the open maps. */
import { findWorkspace } from './registry.ts';
import { endTask, findTaskById, hasEnded, noteProgress, noteTask } from './runningTasks.ts';
import { applyTaskResult } from './taskResults.ts';

/** To be called once, before anything else of the page starts: the subscriptions last as long as the page. */
export function subscribeTaskEvents(): void {
  desktopAPI.onTaskCreated(noteTask);
  desktopAPI.onTaskProgress(({ id }) => void noteProgress(id));
  desktopAPI.onTaskError(({ id }) => endTask(id));
  desktopAPI.onTaskComplete(async ({ id, result }) => {
    if (hasEnded(id)) return;
    const task = endTask(id) ?? (await findTaskById(id));
    try {
      if (task) await applyTaskResult(task, result);
    } catch (error) {
      console.error('Failed to handle task completion:', error);
    }
  });
  desktopAPI.onMindmapNodesChanged(({ mindmap_id, restructured }) => {
    void findWorkspace(mindmap_id)?.load(
      undefined,
      restructured ? {} : { preserveUndo: true, keepViewport: true },
    );
  });
}
