/** The way to the thread that searches, which starts with the first search. */
import { Worker } from 'node:worker_threads';
import { databaseFile } from '../../db/index.ts';
import type { BaseState, SearchCall, SearchOperations, SearchReply } from './searchThread.ts';
import searchThread from './searchThread.ts?thread';

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

type Rest<Args extends unknown[]> = Args extends [unknown, ...infer Others] ? Others : never;

let thread: Worker | null = null;
let lastCall = 0;
const waiting = new Map<number, Waiting>();

/** How often the passages or vectors of a base have changed; what the thread remembers of it holds for one such state. */
const changes = new Map<number, number>();

export function invalidateVectorCache(kbId: number): void {
  changes.set(kbId, (changes.get(kbId) ?? 0) + 1);
}

export function search<Operation extends keyof SearchOperations>(
  operation: Operation,
  kbId: number,
  ...args: Rest<Parameters<SearchOperations[Operation]>>
): Promise<ReturnType<SearchOperations[Operation]>> {
  const state: BaseState = { databasePath: databaseFile(), kbId, changes: changes.get(kbId) ?? 0 };
  thread ??= startThread();
  const call: SearchCall = { id: ++lastCall, operation, args: [state, ...args] };
  thread.postMessage(call);
  return new Promise((resolve, reject) => {
    waiting.set(call.id, { resolve: resolve as Waiting['resolve'], reject });
  });
}

function startThread(): Worker {
  const worker = new Worker(new URL(searchThread));
  // It must not keep the program alive.
  worker.unref();
  worker.on('message', (reply: SearchReply) => {
    const call = waiting.get(reply.id);
    waiting.delete(reply.id);
    if ('error' in reply) call?.reject(new Error(reply.error));
    else call?.resolve(reply.result);
  });
  worker.on('error', (error) => {
    thread = null;
    for (const { reject } of waiting.values()) reject(error);
    waiting.clear();
  });
  return worker;
}
