import { getDatabase } from './index.ts';
import { nowUnixSeconds } from './time.ts';

/** Counts the documents and chunks of every knowledge base anew; one whose counts were right stays untouched. */
export function refreshAllKbCounts(): void {
  getDatabase()
    .prepare(
      `UPDATE knowledge_bases SET doc_count = counted.documents, chunk_count = counted.chunks, updated_at = ?
       FROM (
         SELECT kb.id, COUNT(d.id) AS documents, COALESCE(SUM(d.chunks), 0) AS chunks
         FROM knowledge_bases kb LEFT JOIN (
           SELECT id, kb_id, (SELECT COUNT(*) FROM document_chunks WHERE doc_id = documents.id) AS chunks
           FROM documents
         ) AS d ON d.kb_id = kb.id
         GROUP BY kb.id
       ) AS counted
       WHERE counted.id = knowledge_bases.id
         AND (doc_count IS NOT counted.documents OR chunk_count IS NOT counted.chunks)`,
    )
    .run(nowUnixSeconds());
}
