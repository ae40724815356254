/**
 * Finds the passages of a knowledge base that answer a question best: by words and by meaning, both rankings joined, as
 * many as the caller has room for.
 */
import { isFtsAvailable } from '../../db/index.ts';
import { loadDetails, logRetrieval, type PassageDetails } from '../../db/knowledge/retrieval.ts';
import type { EmbeddingConfig } from '../../endpoints/embeddingSettings.ts';
import { cutText } from '../../shared/cutText.ts';
import { log } from '../../shared/log.ts';
import type {
  RetrievalOptions,
  RetrievalResult,
  RetrievalStats,
  RetrievedChunk,
} from '../../shared/records/knowledge.ts';
import { embed, requireEmbeddingConfig } from '../embeddings.ts';
import { checkVectorCompatibility } from './compatibility.ts';
import { fuseReciprocalRanks, packByTokenBudget } from './ranking.ts';
import { search } from './searcher.ts';
import type { VectorHits } from './searchThread.ts';

const DEFAULT_MIN_SCORE = 0.25;
const DEFAULT_TOP_K = 6;
const DEFAULT_MAX_TOKENS = 3000;
const LEAST_MAX_TOKENS = 200;
/** What stands at the beginning of a passage tells whether the caller has it already. */
const DUPLICATE_PREFIX = 200;
/** A shorter first paragraph can begin many passages. */
const DUPLICATE_PARAGRAPH = 40;
/** Badly made books put whole paragraphs into their headings. */
const LONGEST_SOURCE = 300;
/** Candidates for each place in the result, so that long ones can give way. */
const CANDIDATES_PER_PLACE = 3;

type Found = RetrievedChunk & PassageDetails;

export async function retrieve(
  kbId: number,
  question: string,
  options: RetrievalOptions = {},
): Promise<RetrievalResult> {
  const config = requireEmbeddingConfig();
  const start = performance.now();
  const query = question.trim();
  const stats = emptyStats();
  const found = query === '' ? [] : await find(kbId, query, config, options, stats);
  if (query === '') stats.note = '查询为空';
  else stats.ms.total = since(start);
  return pack(kbId, query, found, stats, options.scene);
}

/** The passages as one text, for an answer that can do without them: empty when there are none, and after a failure. */
export async function retrieveContext(
  kbId: number,
  question: string,
  options?: RetrievalOptions,
): Promise<string> {
  if (question.trim() === '') return '';
  try {
    return (await retrieve(kbId, question, options)).context;
  } catch (error) {
    log.warn('[KB] 检索增强失败，本次按无补充材料继续:', error);
    return '';
  }
}

async function find(
  kbId: number,
  query: string,
  config: EmbeddingConfig,
  options: RetrievalOptions,
  stats: RetrievalStats,
): Promise<Found[]> {
  const minScore = options.minScore ?? DEFAULT_MIN_SCORE;
  const [vectorHits, keywordIds] = await Promise.all([
    searchVectors(kbId, query, config, stats),
    searchKeywords(kbId, query, stats),
  ]);

  const scores = new Map(vectorHits.map(({ id, score }) => [id, score]));
  const vectorRanks = new Map(vectorHits.map(({ id }, i) => [id, i + 1]));
  const keywordRanks = new Map(keywordIds.map((id, i) => [id, i + 1]));
  const ranked = [...new Set([...vectorRanks.keys(), ...keywordIds])].map((id) => ({
    id,
    vectorRank: vectorRanks.get(id) ?? null,
    keywordRank: keywordRanks.get(id) ?? null,
  }));
  const fused = fuseReciprocalRanks(ranked);
  const similar = fused.filter(({ id }) => keywordRanks.has(id) || scores.get(id)! >= minScore);
  stats.droppedByScore = fused.length - similar.length;

  const details = loadDetails(
    kbId,
    similar.map(({ id }) => id),
  );
  const known = similar.flatMap(({ id, score }): Found[] => {
    const passage = details.get(id);
    if (!passage) return [];
    const ranks = { vectorRank: vectorRanks.get(id) ?? null, keywordRank: keywordRanks.get(id) ?? null };
    return [{ ...passage, score: scores.get(id) ?? 0, rrfScore: score, ...ranks }];
  });
  const excluded = withoutSpace(options.excludeText ?? '');
  const fresh = known.filter(({ content }) => !isIn(excluded, content));
  stats.droppedDuplicate = known.length - fresh.length;

  const topK = Math.max(1, options.topK ?? DEFAULT_TOP_K);
  const maxTokens = Math.max(LEAST_MAX_TOKENS, options.maxTokens ?? DEFAULT_MAX_TOKENS);
  const candidates = fresh.slice(0, topK * CANDIDATES_PER_PLACE);
  const kept = packByTokenBudget(candidates, maxTokens).slice(0, topK);
  stats.droppedByBudget = candidates.length - kept.length;
  stats.tokensUsed = kept.reduce((sum, { tokenCount }) => sum + tokenCount, 0);
  if (kept.length === 0) {
    stats.note ??=
      stats.droppedByScore > 0 && similar.length === 0
        ? `最高相似度 ${stats.maxScore.toFixed(3)} 低于阈值 ${minScore}，已按阈值丢弃`
        : '没有任何块被召回';
  }
  return kept;
}

/** Short sections are joined into one passage with a heading between them, which their own text doesn't have there. */
function isIn(text: string, passage: string): boolean {
  const [paragraph = ''] = passage.split('\n\n', 1);
  return (
    text.includes(withoutSpace(passage.slice(0, DUPLICATE_PREFIX))) ||
    (paragraph.length >= DUPLICATE_PARAGRAPH && text.includes(withoutSpace(paragraph)))
  );
}

/** Passages have lost the indentation of their document, and some of its line breaks. */
const withoutSpace = (text: string) => text.replace(/\s+/g, '');

async function searchVectors(
  kbId: number,
  query: string,
  config: EmbeddingConfig,
  stats: RetrievalStats,
): Promise<VectorHits['hits']> {
  const { vectors, legacyChunks } = await search('describe', kbId);
  stats.scanned = vectors.reduce((sum, { count }) => sum + count, 0);
  stats.legacyChunks = legacyChunks;
  if (stats.scanned === 0) {
    stats.note = '本库没有可检索的向量（未上传文档、文档仍在索引中，或索引失败）';
    return [];
  }
  const { blocked, foreign, note } = checkVectorCompatibility(vectors, config.model);
  if (blocked) {
    stats.skippedModel = foreign;
    stats.note = note!;
    return [];
  }
  const embedStart = performance.now();
  const [vector] = await embed([query], config);
  stats.ms.embed = since(embedStart);

  const scanStart = performance.now();
  const { hits, skipped } = await search('searchVectors', kbId, vector!);
  stats.ms.scan = since(scanStart);
  stats.skippedDim = skipped;
  stats.vectorHits = hits.length;
  stats.maxScore = hits[0]?.score ?? 0;
  return hits;
}

async function searchKeywords(kbId: number, query: string, stats: RetrievalStats): Promise<number[]> {
  const start = performance.now();
  const { ids, error } = await search('searchKeywords', kbId, query, stats.fts);
  if (error) log.warn('[Retrieval] FTS 查询失败，本次只用 LIKE 兜底:', error);
  stats.ms.keyword = since(start);
  stats.keywordHits = ids.length;
  return ids;
}

function pack(
  kbId: number,
  query: string,
  found: readonly Found[],
  stats: RetrievalStats,
  scene = 'kb',
): RetrievalResult {
  const sources = found.map((chunk, i) => ({
    index: i + 1,
    chunk_id: chunk.chunkId,
    doc_id: chunk.docId,
    doc_filename: chunk.filename,
    doc_filepath: chunk.filepath,
    heading_path: chunk.headingPath,
    chunk_content: chunk.content,
  }));
  const context = sources
    .map(({ index, heading_path, doc_filename, chunk_content }) =>
      [`[${index}] 出处：${cutText(heading_path || doc_filename, LONGEST_SOURCE)}`, chunk_content].join('\n'),
    )
    .join('\n\n');
  const chunks = found.map(({ filepath: _, ...chunk }) => chunk);
  try {
    logRetrieval(scene, kbId, query, { chunks, stats });
  } catch (error) {
    log.warn('[Retrieval] 检索日志写入失败:', error);
  }
  return { chunks, context, sources, stats };
}

function since(start: number): number {
  return Math.round(performance.now() - start);
}

function emptyStats(): RetrievalStats {
  return {
    scanned: 0,
    skippedModel: 0,
    skippedDim: 0,
    legacyChunks: 0,
    vectorHits: 0,
    keywordHits: 0,
    droppedByScore: 0,
    droppedDuplicate: 0,
    droppedByBudget: 0,
    maxScore: 0,
    tokensUsed: 0,
    fts: isFtsAvailable(),
    ms: { embed: 0, scan: 0, keyword: 0, total: 0 },
  };
}
