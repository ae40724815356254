/**
 * The passages of documents with their keyword rows and vectors. Keyword rows are slow to write and to remove, half a
 * second for a book: both go in portions that let other calls in between. Whatever belongs to no document is seen by
 * nobody: there new passages wait until all of them are stored, and old ones until they are removed.
 */
import { setImmediate as letOthersIn } from 'node:timers/promises';
import { log } from '../../shared/log.ts';
import { getDatabase, isFtsAvailable } from '../index.ts';
import { untilOurTurn } from '../otherPrograms.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds } from '../time.ts';
import { vectorToBlob } from '../vectors.ts';

/** About 20 ms of work, like the larger portions of what has no keyword rows. */
const PORTION = 40;
const MOVED_AT_ONCE = 400;
const VECTORS_AT_ONCE = 200;

interface NewPassage {
  content: string;
  headingPath: string;
  tokenCount: number;
}

interface Passage {
  id: number;
  content: string;
  headingPath: string;
}

/** Where the passages of running calls wait, in place of a document's id. */
const waitingPlaces = new Set<number>();

/**
 * Puts new passages in the place of a document's old ones, which stay until all new ones are there. `finish` notes how many
 * they are: until then the program knows that it was interrupted. False when the document is gone by then.
 */
export async function replacePassages(
  docId: number,
  passages: readonly NewPassage[],
  indexVersion: number,
  finish: () => void,
): Promise<boolean> {
  const place = freePlace();
  waitingPlaces.add(place);
  try {
    for (let start = 0; start < passages.length; start += PORTION) {
      await untilOurTurn();
      insertPassages(place, passages.slice(start, start + PORTION), start, indexVersion);
    }
    const old = passageIds(docId);
    await movePassages(passageIds(place), docId);
    await movePassages(old, place);
    await untilOurTurn();
    return storeTogether(() => {
      if (!getDatabase().prepare('SELECT 1 FROM documents WHERE id = ?').get(docId)) return false;
      finish();
      return true;
    });
  } finally {
    waitingPlaces.delete(place);
    removeLeftPassages();
  }
}

/** An id that no document has, and no other passages. */
function freePlace(): number {
  const lowest = getDatabase().prepare('SELECT MIN(doc_id) FROM document_chunks').pluck().get();
  return Math.min(0, (lowest as number | null) ?? 0, ...waitingPlaces) - 1;
}

function passageIds(owner: number): number[] {
  return getDatabase()
    .prepare('SELECT id FROM document_chunks WHERE doc_id = ?')
    .pluck()
    .all(owner) as number[];
}

/** Each is written anew, with its text: half a second for a pile of books. */
async function movePassages(ids: readonly number[], owner: number): Promise<void> {
  const move = getDatabase().prepare('UPDATE document_chunks SET doc_id = ? WHERE id = ?');
  for (let start = 0; start < ids.length; start += MOVED_AT_ONCE) {
    await untilOurTurn();
    storeTogether(() => {
      for (const id of ids.slice(start, start + MOVED_AT_ONCE)) move.run(owner, id);
    });
  }
}

function insertPassages(
  docId: number,
  passages: readonly NewPassage[],
  firstIndex: number,
  indexVersion: number,
): void {
  const database = getDatabase();
  const now = nowUnixSeconds();
  const insert = database.prepare(
    `INSERT INTO document_chunks
       (doc_id, chunk_index, content, token_count, heading_path, index_version, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  storeTogether(() => {
    const inserted = passages.map(({ content, headingPath, tokenCount }, i): Passage => {
      const values = [docId, firstIndex + i, content, tokenCount, headingPath, indexVersion, now];
      return { id: Number(insert.run(values).lastInsertRowid), content, headingPath };
    });
    insertFtsRows(inserted);
  });
}

/** Without them the passages are still found by their vectors. */
function insertFtsRows(passages: readonly Passage[]): void {
  if (!isFtsAvailable()) return;
  try {
    // The same row id as the passage's: its own column for that is not indexed.
    const insert = getDatabase().prepare(
      'INSERT INTO chunk_fts (rowid, chunk_id, body, heading_path) VALUES (?, ?, ?, ?)',
    );
    for (const { id, content, headingPath } of passages) insert.run(id, id, content, headingPath);
  } catch (error) {
    log.warn('[KB] chunk_fts 写入失败，关键词通道本次不完整:', error);
  }
}

let removing = false;

/** Removes in the background what belongs to no document. A few passages are gone when the call returns. */
export async function removeLeftPassages(): Promise<void> {
  if (removing) return;
  removing = true;
  try {
    for (let owner = findLeftOwner(); owner !== undefined; owner = findLeftOwner()) {
      await removePassagesOf(owner);
    }
  } catch (error) {
    log.error('[KB] Passages of deleted documents could not be removed:', error);
  } finally {
    removing = false;
  }
}

function findLeftOwner(): number | undefined {
  const owners = getDatabase()
    .prepare('SELECT DISTINCT doc_id FROM document_chunks WHERE doc_id NOT IN (SELECT id FROM documents)')
    .pluck()
    .all() as number[];
  return owners.find((owner) => !waitingPlaces.has(owner));
}

async function removePassagesOf(owner: number): Promise<void> {
  const database = getDatabase();
  const select = database.prepare('SELECT id FROM document_chunks WHERE doc_id = ? LIMIT ?').pluck();
  let hasOlderRows = true;
  const removePortion = (ids: readonly number[]) => {
    if (deleteFtsRows(ids) < ids.length && hasOlderRows) {
      deleteOlderFtsRows(owner);
      hasOlderRows = false;
    }
    for (const id of ids) {
      database.prepare('DELETE FROM chunk_embeddings WHERE chunk_id = ?').run(id);
      database.prepare('DELETE FROM document_chunks WHERE id = ?').run(id);
    }
  };
  for (;;) {
    const ids = select.all(owner, PORTION) as number[];
    if (ids.length === 0) return;
    storeTogether(() => removePortion(ids));
    if (ids.length === PORTION) await letOthersIn();
  }
}

/** Answers how many there were. */
function deleteFtsRows(ids: readonly number[]): number {
  if (!isFtsAvailable()) return ids.length;
  try {
    const remove = getDatabase().prepare('DELETE FROM chunk_fts WHERE rowid = ? AND chunk_id = rowid');
    return ids.reduce((sum, id) => sum + remove.run(id).changes, 0);
  } catch (error) {
    log.warn('[KB] chunk_fts 删除失败:', error);
    return ids.length;
  }
}

/** Earlier versions gave them any row id. To find one, the whole table is read: once for all of a document. */
function deleteOlderFtsRows(owner: number): void {
  getDatabase()
    .prepare('DELETE FROM chunk_fts WHERE chunk_id IN (SELECT id FROM document_chunks WHERE doc_id = ?)')
    .run(owner);
}

export function countPassages(docId: number): number {
  return getDatabase()
    .prepare('SELECT COUNT(*) FROM document_chunks WHERE doc_id = ?')
    .pluck()
    .get(docId) as number;
}

/** In the order of the document. */
export function listPassages(docId: number): Passage[] {
  return getDatabase()
    .prepare(
      `SELECT id, content, heading_path AS headingPath FROM document_chunks
       WHERE doc_id = ? ORDER BY chunk_index`,
    )
    .all(docId) as Passage[];
}

/** In portions as well, until they are wanted no more: then it gives false. */
export async function storeVectors(
  passages: readonly Passage[],
  vectors: readonly Float32Array[],
  model: string,
  isWanted = () => true,
): Promise<boolean> {
  const now = nowUnixSeconds();
  const write = getDatabase().prepare(
    `INSERT OR REPLACE INTO chunk_embeddings (chunk_id, embedding, dim, model, created_at)
     VALUES (?, ?, ?, ?, ?)`,
  );
  for (let start = 0; start < passages.length; start += VECTORS_AT_ONCE) {
    await untilOurTurn();
    if (!isWanted()) return false;
    const portion = passages.slice(start, start + VECTORS_AT_ONCE);
    storeTogether(() => {
      for (const [i, { id }] of portion.entries()) {
        const vector = vectors[start + i]!;
        write.run(id, vectorToBlob(vector), vector.length, model, now);
      }
    });
  }
  return true;
}
