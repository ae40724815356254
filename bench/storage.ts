/** The paths of the database that people wait for, on a file as large as years of learning make it. */
import { closeDatabase, getDatabase } from '../src/db/index.ts';
import { refreshAllKbCounts } from '../src/db/knowledge/bases.ts';
import { listPassages, storeVectors } from '../src/db/knowledge/passages.ts';
import { deleteBranches, editNode } from '../src/db/maps/edits.ts';
import { listNodes } from '../src/db/maps/mindmaps.ts';
import { storeTogether } from '../src/db/storeTogether.ts';
import { onEmptyDatabase } from './emptyDatabase.ts';
import { insertMany } from './insertMany.ts';
import { measure, measureWait, show } from './measure.ts';

const MAPS = 60;
const NODES_OF_A_MAP = 500;
const LIBRARIES = 20;
const DOCUMENTS = 400;
const CHUNKS = 100_000;
const CARDS = 5_000;
/** With 10 MB of text. */
const DOCUMENTS_OF_A_BOOK = 24;
const DIMENSIONS = 1024;

export async function benchStorage(): Promise<void> {
  await onEmptyDatabase(async () => {
    fill();
    closeDatabase();
    console.log(`Storage: ${MAPS * NODES_OF_A_MAP} nodes, ${CHUNKS} passages, beside bare SQLite`);
    measure('second opening', getDatabase, 300);
    measure('recount of all knowledge bases', refreshAllKbCounts, 50);
    measure(`nodes of a map of ${NODES_OF_A_MAP}`, () => listNodes(MAPS / 2), 50);
    measure('an edit of one card, safe on the disk', () => editNode({ id: 1, title: '折射' }), 20);
    measure(`deleting a subtree of ${NODES_OF_A_MAP}`, () => deleteBranches(1, [1]), 50);
    await measureVectors();
  });
}

async function measureVectors(): Promise<void> {
  const passages = Array.from({ length: DOCUMENTS_OF_A_BOOK }, (_, i) => listPassages(i + 1)).flat();
  const vectors = passages.map(() => new Float32Array(DIMENSIONS));
  const { time, wait } = await measureWait(() => storeVectors(passages, vectors, 'm'));
  getDatabase().exec('DELETE FROM chunk_embeddings');
  const start = performance.now();
  getDatabase().exec(
    `INSERT INTO chunk_embeddings (chunk_id, embedding, dim, model, created_at)
     SELECT id, zeroblob(${DIMENSIONS * 4}), ${DIMENSIONS}, 'm', 1 FROM document_chunks
     WHERE doc_id <= ${DOCUMENTS_OF_A_BOOK}`,
  );
  show('the vectors of a book of 10 MB', time, { bare: performance.now() - start, limit: 5 });
  show('  while other calls wait for', wait, { limit: 60 });
}

function fill(): void {
  const database = getDatabase();
  const deck = JSON.stringify({
    __deck: 1,
    slides: [{ title: '折射', body: '光在界面上改变方向。'.repeat(200) }],
  });

  storeTogether(() => {
    insertMany(MAPS, 'mindmaps', 'title, created_at, updated_at', `'图', 1, i`);
    // The maps grow at the same time, so that their nodes lie scattered in the file; each has four children to a node.
    insertMany(
      MAPS * NODES_OF_A_MAP,
      'nodes',
      'mindmap_id, parent_id, description, created_at, updated_at',
      `i % ${MAPS} + 1, CASE WHEN i >= ${MAPS} THEN (i / ${MAPS} - 1) / 4 * ${MAPS} + i % ${MAPS} + 1 END, ?, 1, 1`,
      deck,
    );
    database.exec(`INSERT INTO edges (mindmap_id, source_node_id, target_node_id, created_at)
      SELECT mindmap_id, parent_id, id, 1 FROM nodes WHERE parent_id IS NOT NULL`);
    insertMany(LIBRARIES, 'knowledge_bases', 'name, created_at, updated_at', `'库', 1, 1`);
    insertMany(
      DOCUMENTS,
      'documents',
      'kb_id, filename, file_type, content_hash, created_at',
      `i % ${LIBRARIES} + 1, 'a.txt', 'txt', i, 1`,
    );
    insertMany(
      CHUNKS,
      'document_chunks',
      'doc_id, chunk_index, content, index_version, created_at',
      `i % ${DOCUMENTS} + 1, i / ${DOCUMENTS}, ?, 1, 1`,
      '全反射只在一侧发生。'.repeat(70),
    );
    // An opening only asks whether the full-text table is empty: one row saves minutes of indexing.
    database.exec(`INSERT INTO chunk_fts (chunk_id, body, heading_path) VALUES (1, '全反射', '')`);
    insertMany(CARDS, 'flashcards', 'node_id, front, back, created_at', `i + 1, '问', '答', 1`);
  });
}
