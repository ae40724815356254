import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { healDoubledCourses } from '../../course/newCopies.ts';
import { followDocumentOrder } from '../../course/sequence.ts';
import { getKnowledgeBase, listKnowledgeBases } from '../../db/knowledge/bases.ts';
import { listDocuments } from '../../db/knowledge/documents.ts';
import { getEmbeddingConfig, saveEmbeddingConfig } from '../../endpoints/embeddingSettings.ts';
import { deleteDocument, orderDocuments, retryDocument, uploadDocument } from '../../kb/documents.ts';
import {
  createKnowledgeBase,
  deleteKnowledgeBase,
  indexStatus,
  reindexKnowledgeBase,
} from '../../kb/knowledgeBases.ts';
import { retrieve } from '../../kb/search/retrieve.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { DOCUMENT_TYPES } from '../../shared/records/knowledge.ts';
import type { PickedFile } from '../../shared/records/system.ts';
import { getMainWindow } from '../mainWindow.ts';
import { openDocument } from '../shell/openWithSystem.ts';

export const kbHandlers: ChannelGroup<'kb'> = {
  'kb:list': listKnowledgeBases,
  'kb:create': createKnowledgeBase,
  'kb:get': getKnowledgeBase,
  'kb:delete': deleteKnowledgeBase,
  'kb:listDocuments': listDocuments,
  'kb:uploadDocument': ({ kb_id, ...file }) => uploadDocument(kb_id, file),
  'kb:retryDocument': retryDocument,
  'kb:deleteDocument': (docId) => {
    deleteDocument(docId);
    healDoubledCourses();
  },
  'kb:reorderDocuments': ({ kbId, docIds }) => {
    const documents = orderDocuments(kbId, Array.isArray(docIds) ? docIds : []);
    followDocumentOrder(kbId);
    return documents;
  },
  'kb:query': ({ kb_id, query, top_k, min_score, max_tokens, exclude_text, scene }) =>
    retrieve(kb_id, query, {
      topK: top_k,
      minScore: min_score,
      maxTokens: max_tokens,
      excludeText: exclude_text,
      scene,
    }),
  'kb:indexStatus': indexStatus,
  'kb:reindex': reindexKnowledgeBase,
  'kb:openFileDialog': async () => {
    const paths = await getMainWindow()?.chooseFiles([...DOCUMENT_TYPES]);
    return paths ? Promise.all(paths.map(describeFile)) : null;
  },
  'kb:openFile': openDocument,
  'kb:getEmbeddingConfig': () => {
    const config = getEmbeddingConfig();
    return config && { baseUrl: config.baseUrl, model: config.model, hasApiKey: config.apiKey !== '' };
  },
  'kb:saveEmbeddingConfig': saveEmbeddingConfig,
};

async function describeFile(filepath: string): Promise<PickedFile> {
  return {
    filepath,
    filename: basename(filepath),
    file_type: extname(filepath).slice(1).toLowerCase(),
    file_size: (await stat(filepath)).size,
  };
}
