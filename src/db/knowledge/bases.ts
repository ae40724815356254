import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';
import { insertRow } from '../writeRows.ts';

type KnowledgeBaseRow = Omit<KnowledgeBase, 'created_at' | 'updated_at'> & {
  created_at: number;
  updated_at: number;
};

/** Newest first. */
export function listKnowledgeBases(): KnowledgeBase[] {
  const rows = getDatabase().prepare('SELECT * FROM knowledge_bases ORDER BY created_at DESC, id DESC').all();
  return (rows as KnowledgeBaseRow[]).map(toKnowledgeBase);
}

export function getKnowledgeBase(id: number): KnowledgeBase | null {
  const row = getDatabase().prepare('SELECT * FROM knowledge_bases WHERE id = ?').get(id);
  return row ? toKnowledgeBase(row as KnowledgeBaseRow) : null;
}

export function insertKnowledgeBase(
  name: string,
  description: string,
  embedding_model: string,
): KnowledgeBase {
  const now = nowUnixSeconds();
  const base = { name, description, embedding_model, created_at: now, updated_at: now };
  return getKnowledgeBase(insertRow('knowledge_bases', base))!;
}

/** With its documents; their passages then belong to nobody. */
export function deleteKnowledgeBaseRows(id: number): void {
  const database = getDatabase();
  storeTogether(() => {
    database.prepare('DELETE FROM documents WHERE kb_id = ?').run(id);
    database.prepare('DELETE FROM knowledge_bases WHERE id = ?').run(id);
  });
}

/** Counts its documents and passages anew, and notes the model that has made its vectors. */
export function refreshKbCounts(id: number, embeddingModel = ''): void {
  getDatabase()
    .prepare(
      `UPDATE knowledge_bases SET
         doc_count = (SELECT COUNT(*) FROM documents WHERE kb_id = @id),
         chunk_count = (SELECT COUNT(*) FROM documents d CROSS JOIN document_chunks c ON c.doc_id = d.id
                        WHERE d.kb_id = @id),
         embedding_model = CASE @embeddingModel WHEN '' THEN embedding_model ELSE @embeddingModel END,
         updated_at = @now
       WHERE id = @id`,
    )
    .run({ id, embeddingModel, now: nowUnixSeconds() });
}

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

function toKnowledgeBase(row: KnowledgeBaseRow): KnowledgeBase {
  return {
    ...row,
    description: row.description ?? '',
    created_at: unixSecondsToIso(row.created_at),
    updated_at: unixSecondsToIso(row.updated_at),
  };
}
