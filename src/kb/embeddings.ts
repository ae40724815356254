/** Turns texts into vectors of length 1, by the service that the settings name. */
import { createHash } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { withoutSecret } from '../base/withoutSecret.ts';
import { normalizeVector } from '../db/vectors.ts';
import { type EmbeddingConfig, getEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { cutText } from '../shared/cutText.ts';
import { log } from '../shared/log.ts';

const EMBED_BATCH_SIZE = 20;
/** Services count requests by the minute. */
const EMBED_BATCH_PAUSE_MS = 200;
const EMBEDDING_TIMEOUT_MS = 60_000;
const EMBEDDING_MAX_CHARS = 8000;
const EMBEDDING_CACHE_LIMIT = 20_000;

const cache = new Map<string, Float32Array>();

type TokenRefresher = () => Promise<string | null>;

let embeddingTokenRefresher: TokenRefresher | null = null;

/** Asked once for a new token when a request is refused. */
export function setEmbeddingTokenRefresher(refresh: TokenRefresher | null): void {
  embeddingTokenRefresher = refresh;
}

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

/** One vector for each text. Texts that were embedded before cost no request. */
export async function embed(texts: readonly string[], config: EmbeddingConfig): Promise<Float32Array[]> {
  // A renewed token is written here, so that it serves all further requests of this call.
  const service = { ...config, baseUrl: config.baseUrl.replace(/\/+$/, '') };
  const vectors: Float32Array[] = [];
  for (let start = 0; start < texts.length; start += EMBED_BATCH_SIZE) {
    if (start > 0) await delay(EMBED_BATCH_PAUSE_MS);
    const batch = await embedBatch(texts.slice(start, start + EMBED_BATCH_SIZE), start, service);
    vectors.push(...batch);
    const first = vectors[0]!.length;
    const other = batch.find((vector) => vector.length !== first);
    if (other) {
      throw new Error(`同一批 embedding 维度不一致（${first} vs ${other.length}），模型配置可能有误`);
    }
  }
  return vectors;
}

async function embedBatch(
  batch: readonly string[],
  start: number,
  service: EmbeddingConfig,
): Promise<Float32Array[]> {
  const keys = batch.map((text) => embeddingCacheKey(service.model, text));
  const vectors = keys.map((key) => cache.get(key));
  const missing = [...vectors.keys()].filter((position) => !vectors[position]);
  const request = async (positions: number[]) => {
    const texts = positions.map((position) => batch[position]!);
    const received = await requestEmbeddings(service, texts);
    for (const [i, position] of positions.entries()) {
      vectors[position] = received[i]!;
      remember(keys[position]!, received[i]!);
    }
  };
  if (missing.length > 0) {
    try {
      await request(missing);
    } catch (error) {
      if (isEmbeddingAuthFailure(error)) throw error;
      log.error('[EmbeddingService] Batch embed failed, falling back to individual:', error);
      for (const position of missing) {
        await request([position]).catch((failure) => {
          log.error(`[EmbeddingService] Failed to embed chunk ${start + position}:`, failure);
          throw failure;
        });
      }
    }
  }
  return vectors as Float32Array[];
}

function embeddingCacheKey(model: string, text: string): string {
  return `${model}:${createHash('sha256').update(text).digest('hex')}`;
}

function remember(key: string, vector: Float32Array): void {
  if (cache.size >= EMBEDDING_CACHE_LIMIT) cache.clear();
  cache.set(key, vector);
}

async function requestEmbeddings(
  service: EmbeddingConfig,
  texts: readonly string[],
): Promise<Float32Array[]> {
  const tooLong = texts.findIndex((text) => text.length > EMBEDDING_MAX_CHARS);
  if (tooLong >= 0) {
    throw new Error(
      `第 ${tooLong + 1} 条待索引文本长 ${texts[tooLong]!.length} 字，超过 embedding 上限 ${EMBEDDING_MAX_CHARS} 字；切块逻辑需要检查`,
    );
  }
  let response = await post(service, texts);
  if (response.status === 401) {
    const token = await renewEmbeddingToken(service.apiKey);
    if (token) {
      await response.body?.cancel();
      service.apiKey = token;
      response = await post(service, texts);
    }
  }
  if (!response.ok) {
    const body = withoutSecret(await response.text(), service.apiKey);
    const error = new Error(`Embedding API error: ${response.status} ${body}`);
    throw Object.assign(error, { authFailure: response.status === 401 });
  }
  return readVectors(parseReply(await response.text()), texts.length);
}

async function post(service: EmbeddingConfig, input: readonly string[]): Promise<Response> {
  const { baseUrl, apiKey, model } = service;
  try {
    return await fetch(`${baseUrl}/embeddings`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${apiKey}` },
      body: JSON.stringify({ model, input }),
      signal: AbortSignal.timeout(EMBEDDING_TIMEOUT_MS),
    });
  } catch (error) {
    const { message, cause } = error as Error;
    const reason = (cause as Error | undefined)?.message || message;
    throw new Error(`连不上向量服务 ${baseUrl}：${withoutSecret(reason, apiKey)}`);
  }
}

interface EmbeddingReply {
  data?: { index?: unknown; embedding?: unknown }[];
}

/** A wrong address is often that of a web page. */
function parseReply(text: string): EmbeddingReply | null {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('向量服务的回答读不懂，请检查服务地址（多半以 /v1 结尾）');
  }
}

/** Items may come in any order and then carry their place. */
function readVectors(reply: EmbeddingReply | null, count: number): Float32Array[] {
  const data = Array.isArray(reply?.data) ? reply.data : [];
  if (data.length !== count) throw new Error(`Expected ${count} embeddings, got ${data.length}`);
  const vectors: Float32Array[] = new Array(count);
  for (const [position, item] of data.entries()) {
    const { index, embedding } = item ?? {};
    if (!Array.isArray(embedding) || embedding.length === 0 || !embedding.every(Number.isFinite)) {
      throw new Error('No embedding returned from API');
    }
    const place = Number.isInteger(index) && (index as number) >= 0 && (index as number) < count;
    vectors[place ? (index as number) : position] = normalizeVector(embedding);
  }
  for (let place = 0; place < count; place++) {
    if (!vectors[place]) throw new Error(`Embedding 响应缺少第 ${place + 1} 条结果`);
  }
  return vectors;
}

async function renewEmbeddingToken(current: string): Promise<string | null> {
  try {
    const token = await embeddingTokenRefresher?.();
    if (!token || token === current) return null;
    log.warn('[EmbeddingService] 登录令牌已换新，这一批重打一次');
    return token;
  } catch (error) {
    log.error('[EmbeddingService] 换新登录令牌没成:', error);
    return null;
  }
}

function isEmbeddingAuthFailure(error: unknown): boolean {
  return error instanceof Error && 'authFailure' in error && error.authFailure === true;
}
