/** The questions on one subject in one round belong together until they are filed into the map. */
import { insertThread, listOpenThreads, type ReviewThread, type SubjectIds } from '../db/cards/questions.ts';

/** Being read by the model: what is asked meanwhile begins a thread of its own, or it would never be filed. */
const beingFiled = new Set<number>();

export function isBeingFiled(threadId: number): boolean {
  return beingFiled.has(threadId);
}

export async function whileFiling<Result>(
  threadIds: readonly number[],
  work: () => Promise<Result>,
): Promise<Result> {
  for (const id of threadIds) beingFiled.add(id);
  try {
    return await work();
  } finally {
    for (const id of threadIds) beingFiled.delete(id);
  }
}

export function findOpenThread(subject: SubjectIds, roundId: number): ReviewThread | undefined {
  return listOpenThreads(subject, roundId).find(({ id }) => !isBeingFiled(id));
}

export function openThread(thread: Parameters<typeof insertThread>[0]): number {
  return findOpenThread(thread, thread.round_id)?.id ?? insertThread(thread);
}
