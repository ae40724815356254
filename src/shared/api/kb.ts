import type {
  EmbeddingConfigView,
  KbDocument,
  KbIndexStatus,
  KnowledgeBase,
  RetrievalResult,
} from '../records/knowledge.ts';
import type { FilePath, PickedFile } from '../records/system.ts';

export interface KbChannels {
  /** Newest first. */
  'kb:list': () => KnowledgeBase[];
  'kb:create': (name: string, description?: string) => KnowledgeBase;
  'kb:get': (id: number) => KnowledgeBase | null;
  'kb:delete': (id: number) => void;
  'kb:listDocuments': (kbId: number) => KbDocument[];
  /** Answers when the document is read and its passages are stored; its vectors follow in the background. */
  'kb:uploadDocument': (file: PickedFile & { kb_id: number }) => KbDocument;
  /** Like an upload for a document without passages; else only its vectors are made again. */
  'kb:retryDocument': (docId: number) => KbDocument;
  'kb:deleteDocument': (docId: number) => void;
  /** Documents that are not named keep their order behind the others. */
  'kb:reorderDocuments': (order: { kbId: number; docIds: number[] }) => KbDocument[];
  'kb:query': (query: KbQuery) => RetrievalResult;
  'kb:indexStatus': (kbId: number) => KbIndexStatus;
  /** Answers when every document is read and embedded anew. */
  'kb:reindex': (kbId: number) => { docs: number; chunks: number };
  /** Null when nothing was chosen. */
  'kb:openFileDialog': () => PickedFile[] | null;
  'kb:openFile': (filepath: FilePath) => void;
  'kb:getEmbeddingConfig': () => EmbeddingConfigView | null;
  /** An empty key keeps the stored one. */
  'kb:saveEmbeddingConfig': (config: { baseUrl: string; apiKey: string; model: string }) => void;
}

export interface KbQuery {
  kb_id: number;
  query: string;
  top_k?: number | undefined;
  min_score?: number | undefined;
  max_tokens?: number | undefined;
  exclude_text?: string | undefined;
  scene?: string | undefined;
}
