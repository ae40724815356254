/** One request for vectors: how it travels to the service, and what its refusals mean. */
import { setTimeout as delay } from 'node:timers/promises';
import { adviceOnModel } from '../ai/advice.ts';
import { withoutSecret } from '../base/withoutSecret.ts';
import { normalizeVector } from '../db/vectors.ts';
import type { EmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { shorten } from '../shared/cutText.ts';
import { log } from '../shared/log.ts';
import { createQueue } from '../shared/queue.ts';

const EMBEDDING_TIMEOUT_MS = 60_000;
export const EMBEDDING_MAX_CHARS = 8000;
/** After "too many requests": longer together than the minute by which services count. */
const RATE_LIMIT_PAUSES_MS = [5000, 15_000, 45_000];

export interface EmbeddingService extends EmbeddingConfig {
  /** Nobody waits for the vectors, so a busy service may take its time. */
  patient: boolean;
}

type TokenRefresher = () => Promise<string | null>;

let embeddingTokenRefresher: TokenRefresher | null = null;

/** Asked once for a new token when a request is refused. */
export function setEmbeddingTokenRefresher(refresh: TokenRefresher | null): void {
  embeddingTokenRefresher = refresh;
}

/** A renewed token is written into the service, for its further requests. */
export async function requestEmbeddings(
  service: EmbeddingService,
  texts: readonly string[],
): Promise<Float32Array[]> {
  const tooLong = texts.findIndex((text) => text.length > EMBEDDING_MAX_CHARS);
  if (tooLong >= 0) {
    throw new Error(
      `第 ${tooLong + 1} 条待索引文本长 ${texts[tooLong]!.length} 字，超过 embedding 上限 ${EMBEDDING_MAX_CHARS} 字；切块逻辑需要检查`,
    );
  }
  let answer = await post(service, texts);
  if (answer.status === 401) {
    const token = await renewEmbeddingToken(service.apiKey);
    if (token) {
      service.apiKey = token;
      answer = await post(service, texts);
    }
  }
  if (answer.status === 429 && service.patient) answer = await inTurn(() => postLater(service, texts));
  const refuse = () => new EmbeddingRefusal(service, answer);
  if (!answer.ok) throw refuse();
  const { data, error } = parseReply(answer.body) ?? {};
  if (!Array.isArray(data) || data.length === 0) {
    // Some services report their errors as a success. Anything else is not theirs, and nobody's to read.
    throw error ? refuse() : unreadableReply();
  }
  return readVectors(data, texts.length);
}

class EmbeddingRefusal extends Error {
  readonly status: number;

  constructor({ baseUrl, apiKey }: EmbeddingConfig, { status, body }: Answer) {
    const words = withoutSecret(body, apiKey);
    super(
      `${adviceOnModel(baseUrl, status, words)}（Embedding API error: ${status} ${shorten(words, 300)}）`,
    );
    this.status = status;
  }
}

export function isRefusal(error: unknown, statuses: readonly number[]): boolean {
  return error instanceof EmbeddingRefusal && statuses.includes(error.status);
}

interface Answer {
  ok: boolean;
  status: number;
  body: string;
}

async function post(service: EmbeddingConfig, input: readonly string[]): Promise<Answer> {
  const { baseUrl, apiKey, model } = service;
  try {
    const response = await fetch(`${baseUrl}/embeddings`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${apiKey}` },
      body: JSON.stringify({ model, input }),
      signal: AbortSignal.timeout(EMBEDDING_TIMEOUT_MS),
      // It could lead to what only this computer can reach, whose answer would be shown.
      redirect: 'error',
    });
    return { ok: response.ok, status: response.status, body: await response.text() };
  } catch (error) {
    const { message, cause } = error as Error;
    const reason = (cause as Error | undefined)?.message || message;
    throw new Error(`连不上向量服务 ${baseUrl}：${withoutSecret(reason, apiKey)}`);
  }
}

/** Documents that were turned away go on one by one: together they would use up what each of them waits for. */
const inTurn = createQueue();

async function postLater(service: EmbeddingConfig, texts: readonly string[]): Promise<Answer> {
  let answer!: Answer;
  for (const pause of RATE_LIMIT_PAUSES_MS) {
    log.warn(`[EmbeddingService] 向量服务嫌太快，${pause / 1000} 秒后再发这一批`);
    await delay(pause);
    answer = await post(service, texts);
    if (answer.status !== 429) break;
  }
  return answer;
}

interface EmbeddingItem {
  index?: unknown;
  embedding?: unknown;
}

/** A wrong address is often that of a web page. */
function parseReply(text: string): { data?: EmbeddingItem[]; error?: unknown } | null {
  try {
    return JSON.parse(text);
  } catch {
    throw unreadableReply();
  }
}

function unreadableReply(): Error {
  return new Error('向量服务的回答读不懂，请检查服务地址（多半以 /v1 结尾）');
}

/** Items may come in any order and then carry their place. */
function readVectors(data: EmbeddingItem[], count: number): Float32Array[] {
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
