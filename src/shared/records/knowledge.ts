/** The kinds of files that a base takes, by their extensions. */
export const DOCUMENT_TYPES = ['pdf', 'txt', 'md', 'docx', 'epub', 'mobi'] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];

export interface KnowledgeBase {
  id: number;
  name: string;
  description: string;
  /** Documents in any state. */
  doc_count: number;
  /** 0 means that there is nothing to search. */
  chunk_count: number;
  /** The model that its vectors were last made with; empty when none was configured. */
  embedding_model: string;
  created_at: string;
  updated_at: string;
}

/** The state of a document that only lacks its vectors: it is read and can be taught. */
export const NO_EMBEDDING_SERVICE = '还没配置向量服务，检索没建；配好后点重试';

export type KbDocumentStatus = 'pending' | 'indexing' | 'ready' | 'error';

export interface KbDocument {
  id: number;
  kb_id: number;
  filename: string;
  /** The lower-case extension without its point. */
  file_type: string;
  file_size: number;
  /** SHA-256 of the file's bytes. */
  content_hash: string;
  status: KbDocumentStatus;
  /** Passages that the keyword search finds, also while the document is in "error". */
  chunk_count: number;
  /** Why the last reading or indexing failed, else empty. */
  error_message: string;
  /** What of the file could not be read, else empty. */
  notice: string;
  created_at: string;
}

export interface KbIndexStatus {
  chunkCount: number;
  /** Passages cut by older rules. */
  legacyChunks: number;
  /** Every model that made one of the base's vectors; an unknown one as empty text. */
  models: string[];
  /** Whether the full-text index can be used. */
  fts: boolean;
}

export interface RetrievalOptions {
  topK?: number | undefined;
  /** A passage found by its vector alone must be at least this similar. */
  minScore?: number | undefined;
  maxTokens?: number | undefined;
  /** What the caller has already: passages that begin in it are left out. */
  excludeText?: string | undefined;
  /** Who asks, for the retrieval log. */
  scene?: string | undefined;
}

export interface RetrievedChunk {
  chunkId: number;
  docId: number;
  filename: string;
  headingPath: string;
  content: string;
  tokenCount: number;
  /** Cosine with the query; 0 without a vector hit. */
  score: number;
  rrfScore: number;
  /** Counted from 1; null when that channel did not find the passage. */
  vectorRank: number | null;
  keywordRank: number | null;
}

/** A passage as a generated map remembers it. */
export interface RetrievalSource {
  /** Its number in the context, from 1. */
  index: number;
  chunk_id: number;
  doc_id: number;
  doc_filename: string;
  doc_filepath: string;
  heading_path: string;
  chunk_content: string;
}

export interface RetrievalStats {
  scanned: number;
  skippedModel: number;
  skippedDim: number;
  legacyChunks: number;
  vectorHits: number;
  keywordHits: number;
  droppedByScore: number;
  droppedDuplicate: number;
  droppedByBudget: number;
  maxScore: number;
  tokensUsed: number;
  fts: boolean;
  /** Milliseconds. */
  ms: { embed: number; scan: number; keyword: number; total: number };
  /** Why the result is empty or comes from one channel only. */
  note?: string;
}

export interface RetrievalResult {
  chunks: RetrievedChunk[];
  /** The numbered passages with their sources, as a model reads them. */
  context: string;
  sources: RetrievalSource[];
  stats: RetrievalStats;
}

/** What a page may know of the service that makes vectors: its key stays on the host. */
export interface EmbeddingConfigView {
  baseUrl: string;
  model: string;
  hasApiKey: boolean;
}
