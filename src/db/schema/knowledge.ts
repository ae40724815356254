import { ID, oneOf, type TableDefinition } from './definition.ts';

export const KNOWLEDGE_TABLES = {
  knowledge_bases: {
    columns: {
      id: ID,
      name: 'TEXT NOT NULL',
      description: `TEXT DEFAULT ''`,
      doc_count: 'INTEGER DEFAULT 0',
      chunk_count: 'INTEGER DEFAULT 0',
      embedding_model: `TEXT DEFAULT ''`,
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
  },
  documents: {
    columns: {
      id: ID,
      kb_id: 'INTEGER NOT NULL REFERENCES knowledge_bases(id) ON DELETE CASCADE',
      filename: 'TEXT NOT NULL',
      filepath: `TEXT NOT NULL DEFAULT ''`,
      file_type: 'TEXT NOT NULL',
      file_size: 'INTEGER DEFAULT 0',
      // SHA-256 of the file's bytes: a library takes no file twice.
      content_hash: 'TEXT NOT NULL',
      status: `TEXT DEFAULT 'indexing' ${oneOf('status', ['pending', 'indexing', 'ready', 'error'])}`,
      chunk_count: 'INTEGER DEFAULT 0',
      error_message: `TEXT DEFAULT ''`,
      // What of the file could not be read.
      notice: `TEXT NOT NULL DEFAULT ''`,
      // The order of the library, and of the course made from it.
      sort_order: 'INTEGER NOT NULL DEFAULT 0',
      // Its course lacks chapters that an earlier version lost: the next division adds them.
      is_partly_taught: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'INTEGER NOT NULL',
    },
  },
  document_chunks: {
    columns: {
      id: ID,
      doc_id: 'INTEGER NOT NULL REFERENCES documents(id) ON DELETE CASCADE',
      chunk_index: 'INTEGER NOT NULL',
      content: 'TEXT NOT NULL',
      token_count: 'INTEGER DEFAULT 0',
      heading_path: `TEXT NOT NULL DEFAULT ''`,
      // Of the chunker that made the row; 0 = from before this column.
      index_version: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'INTEGER NOT NULL',
    },
    lateIndexes: { idx_document_chunks_doc: 'doc_id, index_version' },
  },
  chunk_embeddings: {
    columns: {
      chunk_id: 'INTEGER PRIMARY KEY REFERENCES document_chunks(id) ON DELETE CASCADE',
      // 32-bit floats of a vector of length 1, so that a query is a plain dot product.
      embedding: 'BLOB NOT NULL',
      dim: 'INTEGER NOT NULL',
      model: `TEXT NOT NULL DEFAULT ''`,
      created_at: 'INTEGER NOT NULL',
    },
  },
  retrieval_logs: {
    columns: {
      id: ID,
      scene: `TEXT NOT NULL DEFAULT ''`,
      kb_id: 'INTEGER NOT NULL',
      query: `TEXT NOT NULL DEFAULT ''`,
      hits: `TEXT NOT NULL DEFAULT '[]'`,
      stats: `TEXT NOT NULL DEFAULT '{}'`,
      duration_ms: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_retrieval_logs_created_at: 'created_at', idx_retrieval_logs_kb: 'kb_id, created_at' },
  },
} satisfies Record<string, TableDefinition>;
