import { isDeepStrictEqual } from 'node:util';
import { refreshKbCounts } from '../db/knowledge/bases.ts';
import { failDocument, getDocument, setDocumentStatus } from '../db/knowledge/documents.ts';
import { listPassages, storeVectors } from '../db/knowledge/passages.ts';
import { failureMessage, noteEnd } from '../db/storageFailure.ts';
import { type EmbeddingConfig, getEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { NO_EMBEDDING_SERVICE } from '../shared/records/knowledge.ts';
import { embed, embeddingText } from './embeddings.ts';
import { invalidateVectorCache } from './search/searcher.ts';

interface VectorPhase {
  config: EmbeddingConfig | null;
  end: Promise<void>;
}

/** The latest one of each document. An older one that still waits for the service writes nothing any more. */
const phases = new Map<number, VectorPhase>();

/** Called when the passages are replaced that a running phase has read. */
export function dropVectorPhase(docId: number): void {
  phases.delete(docId);
}

/** Never fails: the document's status tells how it went. */
export function buildVectorIndex(docId: number, config: EmbeddingConfig | null): Promise<void> {
  const running = phases.get(docId);
  if (running && isDeepStrictEqual(running.config, config)) return running.end;
  const phase: VectorPhase = { config, end: Promise.resolve() };
  const isLatest = () => phases.get(docId) === phase;
  phases.set(docId, phase);
  phase.end = runPhase(docId, config, isLatest).finally(() => {
    if (isLatest()) phases.delete(docId);
  });
  return phase.end;
}

export function buildVectorIndexInBackground(docId: number): void {
  let config: EmbeddingConfig | null = null;
  try {
    config = getEmbeddingConfig();
  } catch (error) {
    log.error('[IPC] 向量配置没读出来，这一趟按未配置处理:', error);
  }
  buildVectorIndex(docId, config).catch((error) => {
    log.error(`[IPC] 检索这趟出了没预期的错 doc ${docId}:`, error);
  });
}

async function runPhase(
  docId: number,
  config: EmbeddingConfig | null,
  isLatest: () => boolean,
): Promise<void> {
  const document = getDocument(docId);
  if (!document) return;
  if (!config) return setDocumentStatus(docId, 'error', NO_EMBEDDING_SERVICE);
  try {
    setDocumentStatus(docId, 'indexing');
    const passages = listPassages(docId);
    if (passages.length === 0) throw new Error('这一份文档还没有可读的原文');
    const vectors = await embed(passages.map(embeddingText), config, { patient: true });
    if (!isLatest() || !getDocument(docId)) return;
    if (!(await storeVectors(passages, vectors, config.model, isLatest))) return;
    setDocumentStatus(docId, 'ready');
    log.info(`[KB] 检索已建好 doc ${docId}: ${passages.length} 块 (model=${config.model})`);
  } catch (error) {
    if (!isLatest()) return;
    log.error(`[KB] 向量没建成 doc ${docId}:`, errorMessage(error));
    noteEnd(() => failDocument(docId, failureMessage(error)));
  }
  invalidateVectorCache(docId);
  noteEnd(() => refreshKbCounts(document.kb_id, config.model));
}
