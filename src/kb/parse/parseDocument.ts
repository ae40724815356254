/**
 * Documents are read in a thread of their own, with a limit on time and memory: one that is huge or made to do harm must
 * not stop everything that people are working with.
 */
import { Worker } from 'node:worker_threads';
import { userDataDir } from '../../base/paths.ts';
import { log } from '../../shared/log.ts';
import { type ChunkRecord, documentTitle } from '../chunks/chunkDocument.ts';
import type { ParsedDocument } from './document.ts';
import type { ReadingJob, ThreadMessage } from './readingThread.ts';
import readingThread from './readingThread.ts?thread';

const TIME_LIMIT_MS = 5 * 60 * 1000;
const MEMORY_LIMIT_MB = 1536;

export function parseDocument(path: string, fileType: string): Promise<ParsedDocument> {
  return runInThread({ path, fileType }) as Promise<ParsedDocument>;
}

/** The same document, cut into passages there too. */
export function readPassages(path: string, fileType: string, filename: string): Promise<ChunkRecord[]> {
  return runInThread({ path, fileType, docTitle: documentTitle(filename) }) as Promise<ChunkRecord[]>;
}

async function runInThread(job: ReadingJob): Promise<unknown> {
  // A part of the data folder's layout. It stays empty: nothing of a book is unpacked to the disk.
  if (job.fileType === 'epub') userDataDir('epub-resources');
  const worker = new Worker(new URL(readingThread), {
    workerData: job,
    resourceLimits: { maxOldGenerationSizeMb: MEMORY_LIMIT_MB },
    // The libraries talk to themselves.
    stdout: true,
    stderr: true,
  });
  const fail = (reason: string) => new Error(`Failed to parse ${job.fileType.toUpperCase()}: ${reason}`);
  let timer: NodeJS.Timeout | undefined;
  try {
    return await new Promise((resolve, reject) => {
      timer = setTimeout(() => reject(fail('读取超时')), TIME_LIMIT_MS);
      worker.on('message', (message: ThreadMessage) => {
        if ('log' in message) log[message.log.level](message.log.message, ...message.log.details);
        else if ('error' in message) reject(new Error(message.error));
        else resolve(message.result);
      });
      worker.on('error', (error) => reject(fail(error.message)));
      worker.on('exit', () => reject(fail('读取中断')));
    });
  } finally {
    clearTimeout(timer);
    worker.terminate();
  }
}
