/**
 * Documents are read in a thread of their own, with a limit on time and memory: one that is huge or made to do harm must
 * not stop everything that people are working with.
 */
import { Worker } from 'node:worker_threads';
import { userDataDir } from '../../base/paths.ts';
import { log } from '../../shared/log.ts';
import { createQueue } from '../../shared/queue.ts';
import { DAMAGED_FILE, type DocumentChapter, type ParsedDocument } from './document.ts';
import type { Reading, ReadingJob, ThreadMessage } from './readingThread.ts';
import readingThread from './readingThread.ts?thread';

const TIME_LIMIT_MS = 5 * 60 * 1000;
/** Of a PDF. Most take some milliseconds. */
const PAGE_TIME_LIMIT_MS = 30 * 1000;
const MEMORY_LIMIT_MB = 1536;
/** The thread's own limit only counts its objects, not the bytes that they hold. */
const MEMORY_CHECK_MS = 200;

/** Two large ones at a time could take all the memory of the computer. */
const inTurn = createQueue();

export function parseDocument(path: string, fileType: string): Promise<ParsedDocument> {
  return runInThread({ path, fileType, filename: '', wanted: 'text' }) as Promise<ParsedDocument>;
}

/** The same document, cut into passages there too. */
export function readPassages(path: string, fileType: string, filename: string): Promise<Reading> {
  return runInThread({ path, fileType, filename, wanted: 'passages' }) as Promise<Reading>;
}

/** The same document, cut into the segments of a course. */
export function readSegments(path: string, fileType: string, filename: string): Promise<DocumentChapter[]> {
  return runInThread({ path, fileType, filename, wanted: 'segments' }) as Promise<DocumentChapter[]>;
}

function runInThread(job: ReadingJob): Promise<unknown> {
  return inTurn(() => readInThread(job));
}

async function readInThread(job: ReadingJob): Promise<unknown> {
  // A part of the data folder's layout. It stays empty: nothing of a book is unpacked to the disk.
  if (job.fileType === 'epub') userDataDir('epub-resources');
  const worker = new Worker(new URL(readingThread), {
    workerData: job,
    resourceLimits: { maxOldGenerationSizeMb: MEMORY_LIMIT_MB },
    // The libraries talk to themselves.
    stdout: true,
    stderr: true,
  });
  const timers: NodeJS.Timeout[] = [];
  let pageTimer: NodeJS.Timeout | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const giveUp = () => reject(new Error('这份文件太大或已损坏'));
      const memoryBefore = process.memoryUsage.rss();
      const checkMemory = () => {
        if (process.memoryUsage.rss() - memoryBefore > MEMORY_LIMIT_MB * 1024 * 1024) giveUp();
      };
      timers.push(setTimeout(giveUp, TIME_LIMIT_MS), setInterval(checkMemory, MEMORY_CHECK_MS));
      worker.on('message', (message: ThreadMessage) => {
        if ('log' in message) log[message.log.level](message.log.message, ...message.log.details);
        else if ('page' in message) {
          clearTimeout(pageTimer);
          pageTimer = setTimeout(giveUp, PAGE_TIME_LIMIT_MS);
        } else if ('error' in message) reject(new Error(message.error));
        else resolve(message.result);
      });
      worker.on('error', (error: NodeJS.ErrnoException) => {
        if (error.code === 'ERR_WORKER_OUT_OF_MEMORY') return giveUp();
        log.error('[DocumentParser] The reading thread failed:', error);
        reject(new Error(DAMAGED_FILE));
      });
      worker.on('exit', () => reject(new Error('读取中断，请重试')));
    });
  } finally {
    for (const timer of [...timers, pageTimer]) clearTimeout(timer);
    worker.terminate();
  }
}
