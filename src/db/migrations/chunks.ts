import type { Database } from 'better-sqlite3';
import { log } from '../../shared/log.ts';
import { normalizeVector, vectorToBlob } from '../vectors.ts';
import { hasColumn } from './catalogue.ts';
import { rebuildTable } from './tables.ts';

interface LegacyEmbedding {
  chunk_id: number;
  embedding: string;
  created_at: number;
}

/** Vectors used to be JSON text. They are read in portions: a large library holds gigabytes of it. */
export function migrateEmbeddings(database: Database): void {
  if (hasColumn(database, 'chunk_embeddings', 'dim')) return;
  let converted = 0;
  let dropped = 0;
  rebuildTable(database, 'chunk_embeddings', (from, to) => {
    const read = database.prepare(
      `SELECT chunk_id, embedding, created_at FROM ${from} WHERE chunk_id > ? ORDER BY chunk_id LIMIT 500`,
    );
    const write = database.prepare(
      `INSERT INTO ${to} (chunk_id, embedding, dim, model, created_at) VALUES (?, ?, ?, '', ?)`,
    );
    let rows = read.all(Number.MIN_SAFE_INTEGER) as LegacyEmbedding[];
    while (rows.length > 0) {
      for (const { chunk_id, embedding, created_at } of rows) {
        const parsed = parseLegacyEmbedding(embedding);
        if (parsed) {
          write.run(chunk_id, vectorToBlob(parsed.vector), parsed.dim, created_at);
          converted++;
        } else {
          dropped++;
        }
      }
      rows = read.all(rows.at(-1)!.chunk_id) as LegacyEmbedding[];
    }
    const stored = database.prepare(`SELECT COUNT(*) FROM ${to}`).pluck().get();
    if (stored !== converted) {
      throw new Error(`chunk_embeddings migration count mismatch (converted=${converted}, new=${stored})`);
    }
  });
  const loss = dropped > 0 ? `, ${dropped} 条无法解析已丢弃` : '';
  log.info(`[DB] Migration: chunk_embeddings JSON -> Float32Array BLOB (${converted} rows${loss})`);
}

/** Null for anything but a JSON list of finite numbers with at least one of them. */
function parseLegacyEmbedding(text: string): { vector: Float32Array; dim: number } | null {
  let values: unknown;
  try {
    values = JSON.parse(text);
  } catch {
    return null;
  }
  if (!Array.isArray(values) || values.length === 0 || !values.every(Number.isFinite)) return null;
  return { vector: normalizeVector(values), dim: values.length };
}

/**
 * Returns whether the full-text table can be used. Not part of the schema script: a build of SQLite without it must still
 * open the file.
 */
export function setupChunkFts(database: Database): boolean {
  try {
    database.exec(
      `CREATE VIRTUAL TABLE IF NOT EXISTS chunk_fts
       USING fts5(chunk_id UNINDEXED, body, heading_path, tokenize = 'trigram')`,
    );
  } catch (error) {
    log.error('[DB] FTS5 trigram 不可用，关键词检索通道将降级为 LIKE 扫描:', error);
    return false;
  }
  try {
    const isEmpty = (table: string) => database.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() === undefined;
    if (isEmpty('chunk_fts') && !isEmpty('document_chunks')) {
      const { changes } = database
        .prepare(
          `INSERT INTO chunk_fts (rowid, chunk_id, body, heading_path)
           SELECT id, id, content, heading_path FROM document_chunks`,
        )
        .run();
      log.info(`[DB] Migration: backfilled chunk_fts with ${changes} rows`);
    }
    return true;
  } catch (error) {
    log.error('[DB] chunk_fts 回填失败，关键词检索通道将降级为 LIKE 扫描:', error);
    return false;
  }
}
