/** The passages that a search has found, and the log of searches. */
import type { RetrievalResult } from '../../shared/records/knowledge.ts';
import { getDatabase } from '../index.ts';
import { nowUnixSeconds } from '../time.ts';

export interface PassageDetails {
  chunkId: number;
  docId: number;
  filename: string;
  filepath: string;
  headingPath: string;
  content: string;
  tokenCount: number;
}

/** By their ids. One that has gone meanwhile is absent. */
export function loadDetails(kbId: number, ids: readonly number[]): Map<number, PassageDetails> {
  const rows = getDatabase()
    .prepare(
      `SELECT c.id AS chunkId, d.id AS docId, d.filename, d.filepath, c.heading_path AS headingPath, c.content,
         COALESCE(NULLIF(c.token_count, 0), LENGTH(c.content)) AS tokenCount
       FROM json_each(?) AS wanted
       CROSS JOIN document_chunks c ON c.id = wanted.value CROSS JOIN documents d ON d.id = c.doc_id
       WHERE d.kb_id = ?`,
    )
    .all(JSON.stringify(ids), kbId) as PassageDetails[];
  return new Map(rows.map((row) => [row.chunkId, row]));
}

export function logRetrieval(
  scene: string,
  kbId: number,
  query: string,
  { chunks, stats }: Pick<RetrievalResult, 'chunks' | 'stats'>,
): void {
  const hits = chunks.map((chunk) => ({
    chunk_id: chunk.chunkId,
    doc_id: chunk.docId,
    heading_path: chunk.headingPath,
    score: Number(chunk.score.toFixed(4)),
    rrf: Number(chunk.rrfScore.toFixed(5)),
    vector_rank: chunk.vectorRank,
    keyword_rank: chunk.keywordRank,
    tokens: chunk.tokenCount,
  }));
  getDatabase()
    .prepare(
      `INSERT INTO retrieval_logs (scene, kb_id, query, hits, stats, duration_ms, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(scene, kbId, query, JSON.stringify(hits), JSON.stringify(stats), stats.ms.total, nowUnixSeconds());
}
