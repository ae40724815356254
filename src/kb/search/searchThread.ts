/**
 * Searches knowledge bases in a thread of its own. It keeps its connection, and of each document what it has found out:
 * when one changes, only that one is read again.
 */
import { parentPort } from 'node:worker_threads';
import Database from 'better-sqlite3';
import {
  describeDocument,
  type IndexDescription,
  listDocumentIds,
  matchFullText,
  readVector,
  readVectors,
  scanTexts,
} from '../../db/knowledge/search.ts';
import { dotProduct } from '../../db/vectors.ts';
import { errorMessage } from '../../shared/errorMessage.ts';
import { buildKeywordQuery, toLikePattern } from './keywordQuery.ts';
import { findCandidates, type SmallVectors, shrinkVectors } from './smallVectors.ts';

const CHANNEL_HIT_LIMIT = 50;
const LIKE_SCAN_LIMIT = 500;
/** Of all bases together: 250,000 passages with vectors of 1024 numbers. */
const KEPT_BYTES = 256 * 1024 * 1024;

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

interface KnownDocument {
  index: IndexDescription;
  vectors?: SmallVectors;
}

let databasePath = '';
/** Open from the first search on. */
let database: Database.Database | null = null;
/** Those that were searched last stand at the end. */
const documents = new Map<number, KnownDocument>();

const operations = {
  describe: (kbId: number): IndexDescription => {
    const all = documentsOf(kbId).map(([, { index }]) => index);
    return {
      chunks: all.reduce((sum, { chunks }) => sum + chunks, 0),
      legacyChunks: all.reduce((sum, { legacyChunks }) => sum + legacyChunks, 0),
      vectors: all.flatMap(({ vectors }) => vectors),
    };
  },

  searchVectors: (kbId: number, query: Float32Array): VectorHits => {
    const known = documentsOf(kbId);
    const small = known.map(([id, document]) => vectorsOf(id, document, query.length));
    const hits: VectorHits['hits'] = [];
    for (const id of findCandidates(small, query, CHANNEL_HIT_LIMIT)) {
      const vector = readVector(connection(), id);
      if (vector) keepBest(hits, { id, score: dotProduct(query, vector) });
    }
    forgetOldest();
    const total = known.flatMap(([, { index }]) => index.vectors).reduce((sum, { count }) => sum + count, 0);
    return { hits, skipped: total - small.reduce((sum, { ids }) => sum + ids.length, 0) };
  },

  searchKeywords: (kbId: number, text: string, hasFullText: boolean): KeywordHits =>
    searchKeywords(connection(), kbId, text, hasFullText),

  invalidateVectorCache: (id: number): void => {
    documents.delete(id);
  },
};

export type SearchOperations = typeof operations;

function useDatabase(path: string): void {
  if (databasePath === path) return;
  database?.close();
  database = null;
  documents.clear();
  databasePath = path;
}

function connection(): Database.Database {
  database ??= new Database(databasePath, { readonly: true });
  return database;
}

function documentsOf(kbId: number): [id: number, document: KnownDocument][] {
  return listDocumentIds(connection(), kbId).map((id) => {
    const document = documents.get(id) ?? { index: describeDocument(connection(), id) };
    documents.delete(id);
    documents.set(id, document);
    return [id, document];
  });
}

function vectorsOf(id: number, document: KnownDocument, length: number): SmallVectors {
  if (document.vectors?.length !== length) {
    document.vectors = shrinkVectors(readVectors(connection(), id, length), length);
  }
  return document.vectors;
}

function forgetOldest(): void {
  let bytes = 0;
  for (const document of [...documents.values()].reverse()) {
    bytes += document.vectors?.bytes.length ?? 0;
    if (bytes > KEPT_BYTES) document.vectors = undefined;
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
  databasePath: string;
  operation: keyof SearchOperations;
  args: unknown[];
}

export type SearchReply = { id: number; result: unknown } | { id: number; error: string };

parentPort!.on('message', ({ id, databasePath: path, operation, args }: SearchCall) => {
  let reply: SearchReply;
  try {
    useDatabase(path);
    reply = { id, result: (operations[operation] as (...args: unknown[]) => unknown)(...args) };
  } catch (error) {
    reply = { id, error: errorMessage(error) };
  }
  parentPort!.postMessage(reply);
});
