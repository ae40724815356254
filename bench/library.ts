/** Questions to a large knowledge base: one, many at once, and while it gets another book. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type RunningHost, startHost } from '../e2e/host.ts';
import { startModelProvider } from '../fakes/modelProvider.ts';
import { closeDatabase, getDatabase, useDatabaseFolder } from '../src/db/index.ts';
import { matchFullText } from '../src/db/knowledge/search.ts';
import { storeTogether } from '../src/db/storeTogether.ts';
import { normalizeVector, vectorToBlob } from '../src/db/vectors.ts';
import { buildKeywordQuery } from '../src/kb/search/keywordQuery.ts';
import { show } from './measure.ts';
import { watchCalls } from './watchCalls.ts';

const DIMENSIONS = 1024;
const PASSAGES_OF_A_BOOK = 250;
const MODEL = 'bench';

/** Two words of two characters that nothing contains: every passage is read for them. */
const RARE_WORDS = '龘龖 爩麤';
const AT_ONCE = 10;

export async function benchLibrary(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-bench-'));
  const service = await startModelProvider();
  try {
    useDatabaseFolder(folder);
    const words = fill([100_000, 20_000]);
    const questions = Array.from({ length: AT_ONCE }, () => words(6));
    const bare = matchWords(questions) / AT_ONCE;
    closeDatabase();
    const host = await startHost({ dataFolder: folder });
    try {
      const config = { baseUrl: `${service.url}/v1`, apiKey: '', model: MODEL };
      await host.invoke('kb:saveEmbeddingConfig', config);
      console.log('Knowledge base of 100000 passages, beside a bare search of the words by SQLite');
      const ask = (query: string, kb_id = 1) => host.invoke('kb:query', { kb_id, query });
      /** Without the time of the service; the first search of a base finds out what it holds. */
      const ownTime = async (query: string, kbId?: number) => {
        await ask(query, kbId);
        const { ms } = (await ask(query, kbId)).stats;
        return ms.total - ms.embed;
      };
      show('a question', await ownTime(questions[0]!), { bare, limit: 12 });
      const others = watchCalls(host);
      await ask(questions[0]!);
      show('  while other calls wait for', await others.end(), { limit: 50 });
      const start = performance.now();
      await Promise.all(questions.map((each) => ask(each)));
      show(`${AT_ONCE} questions at once`, performance.now() - start, { bare: AT_ONCE * bare, limit: 12 });
      const book = Array.from({ length: PASSAGES_OF_A_BOOK }, () => words(200)).join('\n\n');
      const slowest = await slowestWhileAdding(host, book, () => ask(words(6)));
      show('a question while a book is added', slowest, { bare, limit: 30 });
      show('two rare words of two characters', await ownTime(`${questions[0]} ${RARE_WORDS}`), {
        limit: 1400,
      });
      show('a question to 20000 passages', await ownTime(questions[0]!, 2), { limit: 60 });
    } finally {
      await host.stop();
    }
  } finally {
    await service.close();
    rmSync(folder, { recursive: true });
  }
}

/** SQLite alone, in the same file. */
function matchWords(questions: string[]): number {
  const start = performance.now();
  for (const question of questions) matchFullText(getDatabase(), 1, buildKeywordQuery(question).match, 50);
  return performance.now() - start;
}

async function slowestWhileAdding(
  host: RunningHost,
  book: string,
  ask: () => Promise<unknown>,
): Promise<number> {
  const headers = { 'x-file-name': 'book.txt' };
  const upload = await fetch(`${host.url}/api/files`, { method: 'POST', headers, body: book });
  let slowest = 0;
  let isRead = false;
  const reading = host.invoke('kb:uploadDocument', { kb_id: 1, ...(await upload.json()) }).then(() => {
    isRead = true;
  });
  const hasVectors = async () =>
    (await host.invoke('kb:listDocuments', 1)).every(({ status }) => status === 'ready');
  while (!isRead || !(await hasVectors())) {
    const start = performance.now();
    await ask();
    slowest = Math.max(slowest, performance.now() - start);
  }
  await reading;
  return slowest;
}

/** A base for each number of passages; gives the way to speak their language. */
function fill(sizes: number[]): (count: number) => string {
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
  storeTogether(() => {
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
  });
  return (count) => Array.from({ length: count }, word).join('');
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
