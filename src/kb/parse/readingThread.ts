/** Runs in a thread of its own, once for each document. */
import { parentPort, workerData } from 'node:worker_threads';
import { errorMessage } from '../../shared/errorMessage.ts';
import { type LogLevel, setLogSink } from '../../shared/log.ts';
import { type ChunkRecord, chunkDocument, documentTitle } from '../chunks/chunkDocument.ts';
import { cutIntoSegments } from '../segments/cutIntoSegments.ts';
import { readDocument } from './readDocument.ts';

export interface ReadingJob {
  path: string;
  /** The lower-case extension without its point. */
  fileType: string;
  /** As its owner knows it. */
  filename: string;
  wanted: 'text' | 'passages' | 'segments';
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

async function run({ path, fileType, filename, wanted }: ReadingJob): Promise<void> {
  const document = await readDocument(path, fileType, () => send({ page: true }));
  if (wanted === 'text') send({ result: document });
  else if (wanted === 'segments') send({ result: cutIntoSegments(document, fileType, filename) });
  else {
    const passages = chunkDocument({ ...document, fileType, docTitle: documentTitle(filename) });
    send({ result: { passages, notice: document.notice ?? '' } satisfies Reading });
  }
}

setLogSink((level, message, details) => send({ log: { level, message, details } }));
run(workerData).catch((error) => send({ error: errorMessage(error) }));
