/** Turns texts into vectors of length 1, by the service that the settings name. */
import { createHash } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { type EmbeddingConfig, getEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { cutText } from '../shared/cutText.ts';
import { log } from '../shared/log.ts';
import {
  EMBEDDING_MAX_CHARS,
  type EmbeddingService,
  isRefusal,
  requestEmbeddings,
} from './embeddingRequest.ts';

const EMBED_BATCH_SIZE = 20;
/** Services count requests by the minute. */
const EMBED_BATCH_PAUSE_MS = 200;
const EMBEDDING_CACHE_LIMIT = 20_000;
/** No model takes less. */
const SHORTEST_BEGINNING = 200;

const cache = new Map<string, Float32Array>();

export function requireEmbeddingConfig(): EmbeddingConfig {
  const config = getEmbeddingConfig();
  if (!config) throw new Error('请先配置 Embedding 服务');
  return config;
}

/** A passage as it is embedded: below the place where it stands, of which a long name gives way to the text. */
export function embeddingText({ headingPath, content }: { headingPath: string; content: string }): string {
  const path = cutText(headingPath, Math.max(0, EMBEDDING_MAX_CHARS - content.length - 2));
  return path === '' ? content : `${path}\n\n${content}`;
}

/**
 * One vector for each text. Texts that were embedded before cost no request. `patient` waits as long as a busy service
 * wants, for work that nobody is waiting for.
 */
export async function embed(
  texts: readonly string[],
  config: EmbeddingConfig,
  { patient = false } = {},
): Promise<Float32Array[]> {
  // People copy the whole address from the service's manual.
  const service = {
    ...config,
    patient,
    baseUrl: config.baseUrl.replace(/(?<!\/)(?:\/+embeddings)?\/*$/, ''),
  };
  const vectors: Float32Array[] = [];
  while (vectors.length < texts.length) {
    const start = vectors.length;
    if (start > 0) await delay(EMBED_BATCH_PAUSE_MS);
    const batch = await embedBatch(texts.slice(start, start + batchSizeOf(service)), start, service);
    vectors.push(...batch);
    const first = vectors[0]!.length;
    const other = batch.find((vector) => vector.length !== first);
    if (other) {
      throw new Error(`同一批 embedding 维度不一致（${first} vs ${other.length}），模型配置可能有误`);
    }
  }
  return vectors;
}

/** Of services that take fewer texts at a time than is usual. */
const batchSizes = new Map<string, number>();

const serviceKey = ({ baseUrl, model }: EmbeddingConfig) => `${baseUrl} ${model}`;

function batchSizeOf(service: EmbeddingConfig): number {
  return batchSizes.get(serviceKey(service)) ?? EMBED_BATCH_SIZE;
}

async function embedBatch(
  batch: readonly string[],
  start: number,
  service: EmbeddingService,
): Promise<Float32Array[]> {
  const keys = batch.map((text) => embeddingCacheKey(service.model, text));
  const vectors = keys.map((key) => cache.get(key));
  const missing = [...vectors.keys()].filter((position) => !vectors[position]);
  const keep = (position: number, vector: Float32Array) => {
    vectors[position] = vector;
    remember(keys[position]!, vector);
  };
  if (missing.length > 0) {
    try {
      const texts = missing.map((position) => batch[position]!);
      const received = await requestEmbeddings(service, texts);
      for (const [i, position] of missing.entries()) keep(position, received[i]!);
    } catch (error) {
      if (isRefusal(error, [401, 429])) throw error;
      log.error('[EmbeddingService] Batch embed failed, falling back to individual:', error);
      let tooMany = missing.length > 1;
      for (const position of missing) {
        const { vector, isWhole } = await embedAlone(batch[position]!, service).catch((failure) => {
          log.error(`[EmbeddingService] Failed to embed chunk ${start + position}:`, failure);
          throw failure;
        });
        keep(position, vector);
        tooMany &&= isWhole;
      }
      // Nothing is wrong with any of them.
      if (tooMany) batchSizes.set(serviceKey(service), Math.ceil(batchSizeOf(service) / 2));
    }
  }
  return vectors as Float32Array[];
}

/**
 * A dense text, such as a table, can hold more tokens than the model takes: then its beginning stands for it. Not every
 * service says that this is the reason.
 */
async function embedAlone(
  text: string,
  service: EmbeddingService,
): Promise<{ vector: Float32Array; isWhole: boolean }> {
  try {
    const [vector] = await requestEmbeddings(service, [text]);
    return { vector: vector!, isWhole: true };
  } catch (error) {
    const half = cutText(text, Math.floor(text.length / 2));
    if (half.length < SHORTEST_BEGINNING || !isRefusal(error, [400, 413, 422, 500])) throw error;
    const { vector } = await embedAlone(half, service);
    return { vector, isWhole: false };
  }
}

function embeddingCacheKey(model: string, text: string): string {
  return `${model}:${createHash('sha256').update(text).digest('hex')}`;
}

function remember(key: string, vector: Float32Array): void {
  if (cache.size >= EMBEDDING_CACHE_LIMIT) cache.clear();
  cache.set(key, vector);
}
