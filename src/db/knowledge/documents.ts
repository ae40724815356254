import type { KbDocument } from '../../shared/records/knowledge.ts';
import type { PickedFile } from '../../shared/records/system.ts';
import { columnList } from '../columnList.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';
import { insertRow, updateRow } from '../writeRows.ts';

type DocumentRow = Omit<KbDocument, 'created_at'> & { created_at: number };

const FIELDS = columnList<'documents', DocumentRow>({
  id: true,
  kb_id: true,
  filename: true,
  file_type: true,
  file_size: true,
  content_hash: true,
  status: true,
  chunk_count: true,
  error_message: true,
  notice: true,
  created_at: true,
});

export function listDocuments(kbId: number): KbDocument[] {
  const rows = getDatabase()
    .prepare(`SELECT ${FIELDS} FROM documents WHERE kb_id = ? ORDER BY sort_order, id`)
    .all(kbId);
  return (rows as DocumentRow[]).map(toKbDocument);
}

export function getDocument(id: number): KbDocument | null {
  const row = getDatabase().prepare(`SELECT ${FIELDS} FROM documents WHERE id = ?`).get(id);
  return row ? toKbDocument(row as DocumentRow) : null;
}

/** Where the file lay when it was uploaded; empty when that is not known. */
export function getDocumentPath(id: number): string {
  const path = getDatabase().prepare('SELECT filepath FROM documents WHERE id = ?').pluck().get(id);
  return (path as string | undefined) ?? '';
}

/** Where the files of all documents lay when they were uploaded. */
export function listDocumentPaths(): string[] {
  return getDatabase().prepare('SELECT filepath FROM documents').pluck().all() as string[];
}

/** For the document itself, and for the cards that name it as their source. */
export function followMovedFile(from: string, to: string): void {
  const database = getDatabase();
  storeTogether(() => {
    database.prepare('UPDATE documents SET filepath = ? WHERE filepath = ?').run(to, from);
    database.prepare('UPDATE nodes SET source_doc = ? WHERE source_doc = ?').run(to, from);
  });
}

/** The last of its base. Null when the base holds the same file already. */
export function insertDocument(
  kb_id: number,
  { filename, filepath, file_type, file_size }: PickedFile,
  content_hash: string,
): KbDocument | null {
  const database = getDatabase();
  const isKnown = database.prepare('SELECT 1 FROM documents WHERE kb_id = ? AND content_hash = ?');
  if (isKnown.get(kb_id, content_hash)) return null;
  const lastPlace = database.prepare('SELECT MAX(sort_order) FROM documents WHERE kb_id = ?').pluck();
  const file = { filename, filepath, file_type, file_size } satisfies PickedFile;
  const id = insertRow('documents', {
    ...file,
    kb_id,
    content_hash,
    status: 'indexing',
    sort_order: ((lastPlace.get(kb_id) as number | null) ?? -1) + 1,
    created_at: nowUnixSeconds(),
  });
  return getDocument(id);
}

/** An empty message belongs to every state but "error". */
export function setDocumentStatus(id: number, status: KbDocument['status'], error_message = ''): void {
  updateRow('documents', id, { status, error_message });
}

/** For work that has ended by now: whoever has tried again since may have had more luck. */
export function failDocument(id: number, errorMessage: string): void {
  getDatabase()
    .prepare("UPDATE documents SET status = 'error', error_message = ? WHERE id = ? AND status = 'indexing'")
    .run(errorMessage, id);
}

export function setChunkCount(id: number, count: number): void {
  updateRow('documents', id, { chunk_count: count });
}

export function setDocumentNotice(id: number, notice: string): void {
  updateRow('documents', id, { notice });
}

/** The named ones first, in the order given, then all others in their present order. */
export function reorderDocuments(kbId: number, ids: readonly number[]): KbDocument[] {
  const database = getDatabase();
  const write = database.prepare('UPDATE documents SET sort_order = ? WHERE id = ?');
  storeTogether(() => {
    const present = listDocuments(kbId).map(({ id }) => id);
    const named = ids.filter((id) => present.includes(id));
    const others = present.filter((id) => !named.includes(id));
    for (const [place, id] of [...named, ...others].entries()) write.run(place, id);
  });
  return listDocuments(kbId);
}

/** Its passages then belong to nobody. */
export function deleteDocumentRow(id: number): void {
  getDatabase().prepare('DELETE FROM documents WHERE id = ?').run(id);
}

/** What a program that ended was still reading or indexing. Answers how many there were. */
export function failUnfinishedDocuments(message: string): number {
  return getDatabase()
    .prepare(
      "UPDATE documents SET status = 'error', error_message = ? WHERE status IN ('pending', 'indexing')",
    )
    .run(message).changes;
}

function toKbDocument(row: DocumentRow): KbDocument {
  return { ...row, error_message: row.error_message ?? '', created_at: unixSecondsToIso(row.created_at) };
}
