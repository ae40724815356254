/** Where the host's events reach the open maps. */
import { FIRST_ANSWERS_LAST_MS } from '../../bridge/firstAnswers.ts';
import { isWebMode, onEventsResumed } from '../../bridge/webBridge.ts';
import type { EventMap } from '../../shared/api/events.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { TaskSummary } from '../../shared/records/task.ts';
import { isOwnTask, noteFailure } from './ownTasks.ts';
import { catchUpOpenWorkspaces, findWorkspace, openWorkspace, workspaces } from './registry.ts';
import { endMissedTasks, endTask, noteProgress, noteTask } from './runningTasks.ts';

/** What was selected on the map of a task when it began. */
const selections = new Map<number, ReadonlySet<string>>();

/** To be called once, before anything else of the page starts: the subscriptions last as long as the page. */
export function subscribeTaskEvents(): void {
  desktopAPI.onTaskCreated((task) => {
    noteTask(task);
    selections.set(task.id, selectionOn(task.mindmap_id));
  });
  desktopAPI.onTaskProgress(({ id }) => void noteProgress(id));
  // One that the user has stopped is off the record already.
  desktopAPI.onTaskError(({ id }) => {
    selections.delete(id);
    if (endTask(id)) void noteFailure(id);
  });
  desktopAPI.onTaskComplete((event) => {
    showResult(event);
    selections.delete(event.id);
  });
  desktopAPI.onMindmapNodesChanged((event) => findWorkspace(event.mindmap_id)?.follow(event));
  desktopAPI.onMindmapListChanged(() => void catchUpOpenWorkspaces());
  onEventsResumed(() => {
    void catchUpOpenWorkspaces();
    void endMissedTasks();
  });
  // The open maps were read before anything could be heard.
  if (isWebMode()) setTimeout(catchUpOpenWorkspaces, FIRST_ANSWERS_LAST_MS);
  // A page that sleeps in the background may have missed something.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void catchUpOpenWorkspaces();
  });
}

/** The host has written the result already. */
function showResult({ id, change, mindmap }: EventMap['task:complete']): void {
  const task = endTask(id);
  if (change) void showAnswer(change, id, task);
  if (!mindmap) return;
  // Whoever works on another map than the one from which this one was asked for is not taken away from it.
  const inFront = workspaces().find((workspace) => workspace.scope.foreground());
  if (!inFront || inFront.mindmapId === task?.mindmap_id) openWorkspace(mindmap);
}

/** Whoever has asked here, and has selected nothing else meanwhile, is taken to what is new. */
async function showAnswer(change: MapChange, id: number, task?: TaskSummary): Promise<void> {
  const expected = new Set(selections.get(id)).add(String(task?.node_id));
  const isOwn = await isOwnTask(id);
  const hasStayed = [...selectionOn(change.mindmap_id)].every((key) => expected.has(key));
  await findWorkspace(change.mindmap_id)?.scope.showAnswer(change, isOwn && hasStayed);
}

function selectionOn(mindmapId: number | null): ReadonlySet<string> {
  return findWorkspace(mindmapId)?.scope.cv.canvasState.selectedNodeIds ?? new Set();
}
