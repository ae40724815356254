/** Runs in a thread of its own, once for each document. */
import { parentPort, workerData } from 'node:worker_threads';
import { errorMessage } from '../../shared/errorMessage.ts';
import { type LogLevel, setLogSink } from '../../shared/log.ts';
import { type ChunkRecord, chunkDocument } from '../chunks/chunkDocument.ts';
import { readDocument } from './readDocument.ts';

export interface ReadingJob {
  path: string;
  /** The lower-case extension without its point. */
  fileType: string;
  /** Present when the passages are wanted in place of the text. */
  docTitle?: string;
}

/** What a knowledge base keeps of a document. */
export interface Reading {
  passages: ChunkRecord[];
  notice: string;
}

export type ThreadMessage =
  | { log: { level: LogLevel; message: string; details: unknown[] } }
  /** The next page of a PDF begins. */
  | { page: true }
  | { result: unknown }
  | { error: string };

const send = (message: ThreadMessage) => parentPort!.postMessage(message);

async function run({ path, fileType, docTitle }: ReadingJob): Promise<void> {
  const document = await readDocument(path, fileType, () => send({ page: true }));
  if (docTitle === undefined) return send({ result: document });
  const passages = chunkDocument({ ...document, fileType, docTitle });
  send({ result: { passages, notice: document.notice ?? '' } satisfies Reading });
}

setLogSink((level, message, details) => send({ log: { level, message, details } }));
run(workerData).catch((error) => send({ error: errorMessage(error) }));
