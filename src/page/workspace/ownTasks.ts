/** The AI tasks that were started on this page. When one fails, the task center opens and tells why. */
import type { TaskRequest } from '../../shared/records/task.ts';
import { openTaskCenter } from '../ui/pageSettings.ts';

const own = new Set<number>();
/** Calls that start a task and have no answer yet. */
const starting = new Set<Promise<unknown>>();

export async function startOwnTask(request: TaskRequest): Promise<void> {
  const start = desktopAPI.ai.startTask(request).then(({ id }) => own.add(id));
  starting.add(start);
  await start.finally(() => starting.delete(start));
}

/** A task may end before the answer to the call that has started it arrives. */
export async function isOwnTask(id: number): Promise<boolean> {
  await Promise.allSettled(starting);
  return own.has(id);
}

export async function noteFailure(id: number): Promise<void> {
  if (await isOwnTask(id)) openTaskCenter();
}
