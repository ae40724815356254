/**
 * What a search reads of a knowledge base. A thread of its own does so on a connection of its own, because a large base
 * takes a while.
 */
import type { Database } from 'better-sqlite3';
import { blobToVector } from '../vectors.ts';

/** From the few documents of the base to their passages; SQLite keeps the order of a cross join. */
const PASSAGES = 'documents d CROSS JOIN document_chunks c ON c.doc_id = d.id';

export interface IndexDescription {
  chunks: number;
  /** Cut by older rules. */
  legacyChunks: number;
  vectors: { model: string; indexVersion: number; count: number }[];
}

export function listDocumentIds(database: Database, kbId: number): number[] {
  return database
    .prepare('SELECT id FROM documents WHERE kb_id = ? ORDER BY id')
    .pluck()
    .all(kbId) as number[];
}

export function describeDocument(database: Database, docId: number): IndexDescription {
  const counts = database
    .prepare(
      `SELECT COUNT(*) AS chunks, COALESCE(SUM(index_version = 0), 0) AS legacyChunks
       FROM document_chunks WHERE doc_id = ?`,
    )
    .get(docId) as Omit<IndexDescription, 'vectors'>;
  const vectors = database
    .prepare(
      `SELECT e.model, c.index_version AS indexVersion, COUNT(*) AS count
       FROM document_chunks c CROSS JOIN chunk_embeddings e ON e.chunk_id = c.id
       WHERE c.doc_id = ? GROUP BY e.model, c.index_version`,
    )
    .all(docId) as IndexDescription['vectors'];
  return { ...counts, vectors };
}

/** Those that have so many numbers. */
export function readVectors(
  database: Database,
  docId: number,
  length: number,
): [id: number, vector: Float32Array][] {
  const rows = database
    .prepare(
      `SELECT c.id, e.embedding FROM document_chunks c CROSS JOIN chunk_embeddings e ON e.chunk_id = c.id
       WHERE c.doc_id = ? AND LENGTH(e.embedding) / 4 = ?`,
    )
    .raw()
    .all(docId, length) as [number, Buffer][];
  return rows.map(([id, blob]) => [id, blobToVector(blob)]);
}

export function readVector(database: Database, id: number): Float32Array | null {
  const blob = database.prepare('SELECT embedding FROM chunk_embeddings WHERE chunk_id = ?').pluck().get(id);
  return blob ? blobToVector(blob as Buffer) : null;
}

/** Best first. */
export function matchFullText(
  database: Pick<Database, 'prepare'>,
  kbId: number,
  match: string,
  limit: number,
): number[] {
  return database
    .prepare(
      `SELECT f.chunk_id FROM chunk_fts f
       JOIN document_chunks c ON c.id = f.chunk_id JOIN documents d ON d.id = c.doc_id
       WHERE chunk_fts MATCH ? AND d.kb_id = ? ORDER BY rank LIMIT ?`,
    )
    .pluck()
    .all(match, kbId, limit) as number[];
}

/** Passages that hold any of the patterns, in no order of worth. */
export function scanTexts(
  database: Database,
  kbId: number,
  patterns: readonly string[],
  limit: number,
): { id: number; content: string }[] {
  const anyPattern = patterns.map(() => `c.content LIKE ? ESCAPE '\\'`).join(' OR ');
  return database
    .prepare(`SELECT c.id, c.content FROM ${PASSAGES} WHERE d.kb_id = ? AND (${anyPattern}) LIMIT ?`)
    .all(kbId, ...patterns, limit) as { id: number; content: string }[];
}
