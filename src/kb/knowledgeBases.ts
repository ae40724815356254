import { broadcast } from '../base/events.ts';
import { joinWork } from '../base/joinWork.ts';
import { isFtsAvailable } from '../db/index.ts';
import { deleteKnowledgeBaseRows, insertKnowledgeBase, refreshKbCounts } from '../db/knowledge/bases.ts';
import { getDocument, getDocumentPath, listDocuments, setDocumentStatus } from '../db/knowledge/documents.ts';
import { countPassages, removeLeftPassages } from '../db/knowledge/passages.ts';
import { type EmbeddingConfig, getEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { KbIndexStatus, KnowledgeBase } from '../shared/records/knowledge.ts';
import { requireEmbeddingConfig } from './embeddings.ts';
import { ingestDocument } from './reading.ts';
import { invalidateVectorCache, search } from './search/searcher.ts';
import { buildVectorIndex } from './vectorPhase.ts';

export function createKnowledgeBase(name: string, description = ''): KnowledgeBase {
  const base = insertKnowledgeBase(name, description, getEmbeddingConfig()?.model ?? '');
  broadcast('kb:changed', { kb_id: base.id });
  return base;
}

/** Courses made from it stay: they hold their own copy of the texts. */
export function deleteKnowledgeBase(id: number): void {
  const documents = listDocuments(id);
  deleteKnowledgeBaseRows(id);
  removeLeftPassages();
  for (const document of documents) invalidateVectorCache(document.id);
  broadcast('kb:changed', { kb_id: id });
}

export async function indexStatus(kbId: number): Promise<KbIndexStatus> {
  const { chunks, legacyChunks, vectors } = await search('describe', kbId);
  const models = [...new Set(vectors.map(({ model }) => model))];
  return { chunkCount: chunks, legacyChunks, models, fts: isFtsAvailable() };
}

interface ReindexResult {
  docs: number;
  chunks: number;
}

const reindexings = new Map<number, Promise<ReindexResult>>();

/** Reads and embeds every document anew, one after the other. Whoever asks meanwhile waits for the same work. */
export function reindexKnowledgeBase(kbId: number): Promise<ReindexResult> {
  return joinWork(reindexings, kbId, () => reindex(kbId));
}

async function reindex(kbId: number): Promise<ReindexResult> {
  const config = requireEmbeddingConfig();
  const documents = listDocuments(kbId).sort((a, b) => a.id - b.id);
  const done: ReindexResult = { docs: 0, chunks: 0 };
  for (const { id } of documents) {
    // Only what is known to lie somewhere can be read again.
    if (getDocumentPath(id) === '') continue;
    try {
      await ingestDocument(id);
    } catch (error) {
      log.error(`[KB] reindex doc ${id} failed:`, errorMessage(error));
      await renewOldVectors(id, config);
      continue;
    }
    await buildVectorIndex(id, config);
    const document = getDocument(id);
    if (document?.status !== 'ready') continue;
    done.docs++;
    done.chunks += document.chunk_count;
  }
  refreshKbCounts(kbId, config.model);
  if (done.docs === 0 && documents.length > 0) {
    throw new Error(`重建索引失败：${documents.length} 个文档全部未能完成`);
  }
  return done;
}

/** A document that can't be read again must not keep vectors that no search can compare with those of the others. */
async function renewOldVectors(docId: number, config: EmbeddingConfig): Promise<void> {
  const document = getDocument(docId);
  if (!document || countPassages(docId) === 0) return;
  await buildVectorIndex(docId, config);
  if (getDocument(docId)?.status === 'ready') setDocumentStatus(docId, 'error', document.error_message);
}
