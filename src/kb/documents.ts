/**
 * The documents of knowledge bases. Each is read and cut into passages first, which the caller waits for, and gets its
 * vectors in the background. Words find it from the first step on, meaning from the second.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { broadcast } from '../base/events.ts';
import { getKnowledgeBase, refreshKbCounts } from '../db/knowledge/bases.ts';
import {
  deleteDocumentRow,
  failUnfinishedDocuments,
  getDocument,
  getDocumentPath,
  insertDocument,
  reorderDocuments,
  setDocumentStatus,
} from '../db/knowledge/documents.ts';
import { countPassages, removeLeftPassages } from '../db/knowledge/passages.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { KbDocument } from '../shared/records/knowledge.ts';
import type { PickedFile } from '../shared/records/system.ts';
import { ingestDocument, isBeingRead } from './reading.ts';
import { invalidateVectorCache } from './search/searcher.ts';
import { buildVectorIndexInBackground } from './vectorPhase.ts';

export async function uploadDocument(kbId: number, file: PickedFile): Promise<KbDocument> {
  const hash = await hashFile(file.filepath);
  // From here to the new row nothing waits, so that two uploads of one file can't both find it new.
  if (!getKnowledgeBase(kbId)) throw new Error('这个知识库已经不在了');
  const document = insertDocument(kbId, file, hash);
  if (!document) throw new Error('该文件已存在于知识库中');
  broadcast('kb:changed', { kb_id: kbId });
  await ingestDocument(document.id).catch((error) => {
    log.error('[KB] 原文没读进来:', errorMessage(error));
    throw error;
  });
  return withVectorsToCome(document.id);
}

async function hashFile(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const part of createReadStream(path)) hash.update(part);
  return hash.digest('hex');
}

/** With passages there, only the vectors are made again. */
export async function retryDocument(docId: number): Promise<KbDocument> {
  const document = getDocument(docId);
  if (!document) throw new Error('Document not found');
  const passages = countPassages(docId);
  // The program can have ended while they were being stored.
  if (isBeingRead(docId) || passages === 0 || passages !== document.chunk_count) {
    if (getDocumentPath(docId) === '') throw new Error('找不到原始文件路径，请重新上传这份文档');
    await ingestDocument(docId).catch((error) => {
      log.error('[KB] 重试读原文仍失败:', errorMessage(error));
      throw error;
    });
  } else setDocumentStatus(docId, 'indexing');
  return withVectorsToCome(docId);
}

function withVectorsToCome(docId: number): KbDocument {
  const document = getDocument(docId);
  if (!document) throw new Error('这份文档已经删除');
  buildVectorIndexInBackground(docId);
  return document;
}

export function deleteDocument(docId: number): void {
  const document = getDocument(docId);
  if (!document) return;
  deleteDocumentRow(docId);
  removeLeftPassages();
  refreshKbCounts(document.kb_id);
  invalidateVectorCache(docId);
  broadcast('kb:changed', { kb_id: document.kb_id });
}

/** The named ones first; the lessons of their course follow when the caller says so. */
export function orderDocuments(kbId: number, ids: readonly number[]): KbDocument[] {
  const documents = reorderDocuments(kbId, ids);
  broadcast('kb:changed', { kb_id: kbId });
  return documents;
}

/** At start-up: nobody works any more on what the last run left unfinished. */
export function closeInterruptedDocuments(): void {
  const count = failUnfinishedDocuments('上次退出时还没处理完，点重试接着来');
  if (count > 0) log.info(`[Cleanup] Marked ${count} interrupted document(s) as failed`);
  removeLeftPassages();
}
