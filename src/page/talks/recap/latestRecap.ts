import type { RecapReport } from '../../../shared/records/recap.ts';
import type { TaskSummary } from '../../../shared/records/task.ts';
import { createHostData, type HostData } from '../../ui/hostData.ts';

type Recap = TaskSummary & {
  /** Once it has come to its end. */
  report?: RecapReport;
};

/** The last recap that a map has had, on whichever device it was begun; null when it had none. */
export function followLatestRecap(mindmapId: number): HostData<Recap | null> {
  const whenIts =
    (subscribe: (listener: (task: { id: number }) => void) => () => void) => (reload: () => void) =>
      subscribe(({ id }) => id === latest()?.id && reload());
  const latest = createHostData('recap', () => readLatest(mindmapId), {
    on: [
      (reload) => desktopAPI.onTaskCreated((task) => isRecapOf(mindmapId, task) && reload()),
      (reload) => whenIts(desktopAPI.onTaskComplete)(reload),
      (reload) => whenIts(desktopAPI.onTaskError)(reload),
      () =>
        desktopAPI.onTaskProgress(({ id, progress }) =>
          latest.change((recap) => (recap?.id === id ? { ...recap, progress } : recap)),
        ),
    ],
  });
  return latest;
}

const isRecapOf = (mindmapId: number, task: TaskSummary) =>
  task.task_type === 'recap' && task.mindmap_id === mindmapId;

async function readLatest(mindmapId: number): Promise<Recap | null> {
  const tasks = await desktopAPI.ai.listTaskSummaries();
  const latest = tasks.find((task) => isRecapOf(mindmapId, task));
  if (latest?.status !== 'completed') return latest ?? null;
  const task = await desktopAPI.ai.getTask(latest.id);
  return task && { ...latest, report: JSON.parse(task.result) };
}
