/** The way to the thread that searches, which starts with the first search. */
import { Worker } from 'node:worker_threads';
import { databaseFile } from '../../db/index.ts';
import type { SearchCall, SearchOperations, SearchReply } from './searchThread.ts';
import searchThread from './searchThread.ts?thread';

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

let thread: Worker | null = null;
let lastCall = 0;
const waiting = new Map<number, Waiting>();

/** Called when the passages or vectors of a document have changed, or are gone. */
export function invalidateVectorCache(docId: number): void {
  if (thread) void search('invalidateVectorCache', docId);
}

export function search<Operation extends keyof SearchOperations>(
  operation: Operation,
  ...args: Parameters<SearchOperations[Operation]>
): Promise<ReturnType<SearchOperations[Operation]>> {
  thread ??= startThread();
  const call: SearchCall = { id: ++lastCall, databasePath: databaseFile(), operation, args };
  thread.postMessage(call);
  return new Promise((resolve, reject) => {
    waiting.set(call.id, { resolve: resolve as Waiting['resolve'], reject });
  });
}

/** Lets go of the database, so that the program can bring everything into one file when it ends. */
export async function endSearches(): Promise<void> {
  await thread?.terminate();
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
