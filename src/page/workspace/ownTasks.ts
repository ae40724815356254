/** The AI tasks that were started on this page. When one fails, the task center opens and tells why. */
import type { TaskRequest } from '../../shared/records/task.ts';
import { openTaskCenter } from '../ui/pageSettings.ts';

const own = new Set<number>();
/** A task may end before the answer to the call that has started it arrives. */
const failed = new Set<number>();

export async function startOwnTask(request: TaskRequest): Promise<void> {
  const { id } = await desktopAPI.ai.startTask(request);
  own.add(id);
  tellFailure(id);
}

export function noteFailure(id: number): void {
  failed.add(id);
  tellFailure(id);
}

function tellFailure(id: number): void {
  if (own.has(id) && failed.has(id)) openTaskCenter();
}
