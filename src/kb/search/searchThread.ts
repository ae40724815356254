/** Searches knowledge bases in a thread of its own, which keeps the vectors of smaller bases between two searches. */
import { parentPort } from 'node:worker_threads';
import Database from 'better-sqlite3';
import {
  describeIndex,
  type IndexDescription,
  matchFullText,
  readVectors,
  scanTexts,
} from '../../db/knowledge/search.ts';
import { blobToVector, dotProduct } from '../../db/vectors.ts';
import { errorMessage } from '../../shared/errorMessage.ts';
import { buildKeywordQuery, toLikePattern } from './keywordQuery.ts';

const CHANNEL_HIT_LIMIT = 50;
const LIKE_SCAN_LIMIT = 500;
/** A larger base is read from the file for every search. */
const VECTOR_CACHE_MAX_ROWS = 20_000;
/** Of all bases together: 160 MB of vectors with 1024 numbers. */
const CACHED_ROWS_LIMIT = 40_000;

/** A base as it was after so many changes. */
export interface BaseState {
  databasePath: string;
  kbId: number;
  changes: number;
}

export interface VectorHits {
  /** Best first. */
  hits: { id: number; score: number }[];
  /** Vectors of another length than the one of the query. */
  skipped: number;
}

interface KeywordHits {
  ids: number[];
  /** Why the full-text index gave nothing. */
  error?: string;
}

type VectorRow = [id: number, vector: Float32Array];

interface KnownBase {
  changes: number;
  index: IndexDescription;
  rows?: VectorRow[];
}

/** Oldest first. */
const bases = new Map<string, KnownBase>();

const operations = {
  describe: (state: BaseState): IndexDescription =>
    withDatabase(state, (database) => knownBase(state, database).index),

  searchVectors: (state: BaseState, query: Float32Array): VectorHits =>
    withDatabase(state, (database) => {
      const hits: VectorHits['hits'] = [];
      let skipped = 0;
      for (const [id, vector] of vectorsOf(state, database)) {
        if (vector.length !== query.length) skipped++;
        else keepBest(hits, { id, score: dotProduct(query, vector) });
      }
      return { hits, skipped };
    }),

  searchKeywords: (state: BaseState, text: string, hasFullText: boolean): KeywordHits =>
    withDatabase(state, (database) => searchKeywords(database, state.kbId, text, hasFullText)),
};

export type SearchOperations = typeof operations;

/** Closed after each search, so that the program can bring everything into one file when it ends. */
function withDatabase<Result>(
  { databasePath }: BaseState,
  use: (database: Database.Database) => Result,
): Result {
  const database = new Database(databasePath, { readonly: true });
  try {
    return use(database);
  } finally {
    database.close();
  }
}

function knownBase({ databasePath, kbId, changes }: BaseState, database: Database.Database): KnownBase {
  const key = `${databasePath}:${kbId}`;
  let base = bases.get(key);
  if (base?.changes !== changes) {
    base = { changes, index: describeIndex(database, kbId) };
    bases.delete(key);
    bases.set(key, base);
  }
  return base;
}

function* vectorsOf(state: BaseState, database: Database.Database): Generator<VectorRow> {
  const base = knownBase(state, database);
  if (!base.rows && countVectors(base) <= VECTOR_CACHE_MAX_ROWS) {
    base.rows = Array.from(readVectors(database, state.kbId), toVectorRow);
    forgetOldest();
  }
  if (base.rows) yield* base.rows;
  else for (const row of readVectors(database, state.kbId)) yield toVectorRow(row);
}

function toVectorRow([id, blob]: [number, Buffer]): VectorRow {
  return [id, blobToVector(blob)];
}

function countVectors({ index }: KnownBase): number {
  return index.vectors.reduce((sum, { count }) => sum + count, 0);
}

function forgetOldest(): void {
  const cached = [...bases.values()].filter(({ rows }) => rows);
  let rows = cached.reduce((sum, base) => sum + base.rows!.length, 0);
  for (const base of cached) {
    if (rows <= CACHED_ROWS_LIMIT) return;
    rows -= base.rows!.length;
    base.rows = undefined;
  }
}

/** Of equal ones, the earlier stays before the later. */
function keepBest(hits: VectorHits['hits'], hit: VectorHits['hits'][number]): void {
  let place = hits.length;
  while (place > 0 && hits[place - 1]!.score < hit.score) place--;
  if (place === CHANNEL_HIT_LIMIT) return;
  hits.splice(place, 0, hit);
  hits.length = Math.min(hits.length, CHANNEL_HIT_LIMIT);
}

function searchKeywords(
  database: Database.Database,
  kbId: number,
  text: string,
  hasFullText: boolean,
): KeywordHits {
  const { match, likeTerms } = buildKeywordQuery(text);
  const result: KeywordHits = { ids: [] };
  if (match !== '' && hasFullText) {
    try {
      result.ids = matchFullText(database, kbId, match, CHANNEL_HIT_LIMIT);
    } catch (error) {
      result.error = errorMessage(error);
    }
  }
  if (likeTerms.length === 0) return result;
  const found = new Set(result.ids);
  const counted = scanTexts(database, kbId, likeTerms.map(toLikePattern), LIKE_SCAN_LIMIT)
    .filter(({ id }) => !found.has(id))
    .map(({ id, content }) => ({ id, count: countTerms(content, likeTerms) }))
    .sort((a, b) => b.count - a.count);
  result.ids.push(...counted.slice(0, CHANNEL_HIT_LIMIT).map(({ id }) => id));
  return result;
}

function countTerms(text: string, terms: readonly string[]): number {
  return terms.reduce((sum, term) => sum + text.split(term).length - 1, 0);
}

export interface SearchCall {
  id: number;
  operation: keyof SearchOperations;
  args: unknown[];
}

export type SearchReply = { id: number; result: unknown } | { id: number; error: string };

parentPort!.on('message', ({ id, operation, args }: SearchCall) => {
  let reply: SearchReply;
  try {
    reply = { id, result: (operations[operation] as (...args: unknown[]) => unknown)(...args) };
  } catch (error) {
    reply = { id, error: errorMessage(error) };
  }
  parentPort!.postMessage(reply);
});
