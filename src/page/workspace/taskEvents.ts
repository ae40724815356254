/** Where the host's events reach the open maps. */
import { onEventsResumed } from '../../bridge/webBridge.ts';
import type { EventMap } from '../../shared/api/events.ts';
import { noteFailure } from './ownTasks.ts';
import { catchUpOpenWorkspaces, findWorkspace, openWorkspace, workspaces } from './registry.ts';
import { endMissedTasks, endTask, noteProgress, noteTask } from './runningTasks.ts';

/** To be called once, before anything else of the page starts: the subscriptions last as long as the page. */
export function subscribeTaskEvents(): void {
  desktopAPI.onTaskCreated(noteTask);
  desktopAPI.onTaskProgress(({ id }) => void noteProgress(id));
  // One that the user has stopped is off the record already.
  desktopAPI.onTaskError(({ id }) => endTask(id) && noteFailure(id));
  desktopAPI.onTaskComplete(showResult);
  desktopAPI.onMindmapNodesChanged((event) => findWorkspace(event.mindmap_id)?.follow(event));
  desktopAPI.onMindmapListChanged(() => void catchUpOpenWorkspaces());
  onEventsResumed(() => {
    void catchUpOpenWorkspaces();
    void endMissedTasks();
  });
  // A page that sleeps in the background may have missed something.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void catchUpOpenWorkspaces();
  });
}

/** The host has written the result already. */
function showResult({ id, change, mindmap }: EventMap['task:complete']): void {
  const task = endTask(id);
  if (change) void findWorkspace(change.mindmap_id)?.scope.showAnswer(change);
  if (!mindmap) return;
  // Whoever works on another map than the one from which this one was asked for is not taken away from it.
  const inFront = workspaces().find((workspace) => workspace.scope.foreground());
  if (!inFront || inFront.mindmapId === task?.mindmap_id) openWorkspace(mindmap);
}
