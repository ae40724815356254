/** A search in a large knowledge base: how long it takes, how long other calls wait meanwhile, and its memory. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type RunningHost, startHost } from '../e2e/host.ts';
import { startModelProvider } from '../fakes/modelProvider.ts';
import { closeDatabase, getDatabase, useDatabaseFolder } from '../src/db/index.ts';
import { normalizeVector, vectorToBlob } from '../src/db/vectors.ts';
import { residentMemory } from './measure.ts';

const DIMENSIONS = 1024;
const PASSAGES_OF_A_BOOK = 250;
const MODEL = 'bench';

/** Two words of two characters that nothing contains: every passage is read for them. */
const RARE_WORDS = '龘龖 爩麤';

export async function benchLibrary(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-bench-'));
  const service = await startModelProvider();
  try {
    useDatabaseFolder(folder);
    const question = fill([100_000, 20_000]);
    closeDatabase();
    const host = await startHost({ dataFolder: folder });
    try {
      const config = { baseUrl: `${service.url}/v1`, apiKey: '', model: MODEL };
      await host.invoke('kb:saveEmbeddingConfig', config);
      console.log('Search in a knowledge base of 100,000 passages');
      await report(host, 1, 'a question', question, 700);
      await report(host, 1, 'with two rare words of two characters', `${question} ${RARE_WORDS}`, 1400);
      await report(host, 2, 'a question to 20,000 passages', question, 60);
    } finally {
      await host.stop();
    }
  } finally {
    await service.close();
    rmSync(folder, { recursive: true });
  }
}

/** The second search of each kind counts: the first one finds out what the base holds. */
async function report(host: RunningHost, kbId: number, name: string, query: string, limit: number) {
  await host.invoke('kb:query', { kb_id: kbId, query });
  const idle = residentMemory(host.pid);
  let [longestWait, peak, isSearching] = [0, idle, true];
  const others = (async () => {
    while (isSearching) {
      const start = performance.now();
      await host.invoke('kb:list');
      longestWait = Math.max(longestWait, performance.now() - start);
      peak = Math.max(peak, residentMemory(host.pid));
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  })();
  const { stats } = await host.invoke('kb:query', { kb_id: kbId, query });
  isSearching = false;
  await others;
  const time = stats.ms.total - stats.ms.embed;
  const verdict = time > limit ? `  over the limit of ${limit} ms` : '';
  console.log(`  ${name.padEnd(44)}${String(time).padStart(8)} ms${verdict}`);
  console.log(
    `    other calls wait ${longestWait.toFixed(0)} ms at most; ${(peak - idle).toFixed(0)} MB more`,
  );
}

/** A base for each number of passages; answers a question that they have words for. */
function fill(sizes: number[]): string {
  const database = getDatabase();
  const random = randomNumbers();
  const word = wordsOfALanguage(random);
  const writeBase = database.prepare(
    "INSERT INTO knowledge_bases (name, created_at, updated_at) VALUES ('库', 1, 1)",
  );
  const writeBook = database.prepare(
    `INSERT INTO documents (kb_id, filename, file_type, content_hash, status, created_at)
     VALUES (?, 'a.txt', 'txt', '', 'ready', 1)`,
  );
  const writePassage = database.prepare(
    `INSERT INTO document_chunks (doc_id, chunk_index, content, token_count, index_version, created_at)
     VALUES (?, ?, ?, 560, 1, 1)`,
  );
  const writeWords = database.prepare('INSERT INTO chunk_fts (rowid, chunk_id, body) VALUES (?, ?, ?)');
  const writeVector = database.prepare(
    `INSERT INTO chunk_embeddings (chunk_id, embedding, dim, model, created_at) VALUES (?, ?, ${DIMENSIONS}, ?, 1)`,
  );
  database.transaction(() => {
    for (const size of sizes) {
      const kbId = writeBase.run().lastInsertRowid;
      for (let i = 0, docId: number | bigint = 0; i < size; i++) {
        if (i % PASSAGES_OF_A_BOOK === 0) docId = writeBook.run(kbId).lastInsertRowid;
        let text = '';
        while (text.length < 560) text += word() + (random() < 0.15 ? '，' : '');
        const id = writePassage.run(docId, i % PASSAGES_OF_A_BOOK, text).lastInsertRowid;
        writeWords.run(id, id, text);
        const vector = normalizeVector(Float32Array.from({ length: DIMENSIONS }, () => random() - 0.5));
        writeVector.run(id, vectorToBlob(vector), MODEL);
      }
    }
  })();
  return Array.from({ length: 6 }, word).join('');
}

/** The same ones in every run. */
function randomNumbers(): () => number {
  let seed = 1;
  return () => {
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
}

/** A few words are common and most are rare, as in every language. */
function wordsOfALanguage(random: () => number): () => string {
  const character = () => String.fromCharCode(0x4e00 + Math.floor(random() * random() * 2500) * 7);
  const words = Array.from({ length: 20_000 }, () =>
    Array.from({ length: 2 + Math.floor(random() * 3) }, character).join(''),
  );
  return () => words[Math.floor(words.length ** random()) - 1]!;
}
