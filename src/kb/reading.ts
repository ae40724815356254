import { joinWork } from '../base/joinWork.ts';
import { refreshKbCounts } from '../db/knowledge/bases.ts';
import {
  failDocument,
  getDocument,
  getDocumentPath,
  setChunkCount,
  setDocumentNotice,
  setDocumentStatus,
} from '../db/knowledge/documents.ts';
import { replacePassages } from '../db/knowledge/passages.ts';
import { failureMessage, noteEnd } from '../db/storageFailure.ts';
import { log } from '../shared/log.ts';
import { CHUNK_INDEX_VERSION } from './chunks/chunkDocument.ts';
import { readPassages } from './parse/parseDocument.ts';
import { invalidateVectorCache } from './search/searcher.ts';
import { dropVectorPhase } from './vectorPhase.ts';

const readings = new Map<number, Promise<void>>();

export function isBeingRead(docId: number): boolean {
  return readings.has(docId);
}

/**
 * Reads a document and puts its passages in the place of those it has. They stay when it can't be read any more, because
 * its file was moved or is locked. Whoever asks while it is being read waits for that reading.
 */
export function ingestDocument(docId: number): Promise<void> {
  return joinWork(readings, docId, () => read(docId));
}

async function read(docId: number): Promise<void> {
  const { kb_id, file_type, filename } = getDocument(docId)!;
  setDocumentStatus(docId, 'indexing');
  try {
    const { passages, notice } = await readPassages(getDocumentPath(docId), file_type, filename);
    if (passages.length === 0) throw new Error('未能从该文档解析出任何可索引内容');
    const isStored = await replacePassages(docId, passages, CHUNK_INDEX_VERSION, () => {
      dropVectorPhase(docId);
      setChunkCount(docId, passages.length);
      setDocumentNotice(docId, notice);
    });
    if (!isStored) throw new Error('这份文档已经删除');
    log.info(`[KB] 原文已入本库 doc ${docId}: ${passages.length} 块`);
  } catch (error) {
    noteEnd(() => failDocument(docId, failureMessage(error)));
    throw error;
  } finally {
    invalidateVectorCache(docId);
    noteEnd(() => refreshKbCounts(kb_id));
  }
}
