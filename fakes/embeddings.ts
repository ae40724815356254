/**
 * Vectors as embedding services give them: texts that share runs of three characters lie close to one another. The model
 * names the service whose limits hold; "refuse-503" refuses everything, and any other takes it.
 */
import type { Reply } from './jsonServer.ts';

const DIMENSIONS = 1024;
const WINDOW = 3;
const MINUTE_MS = 60_000;

export interface EmbeddingRequest {
  model: string;
  input: string | string[];
}

interface Limits {
  models: RegExp;
  /** How many at a time. */
  texts?: number;
  tooMany?: object;
  /** In one text. */
  tokens: number;
  tooLong: object;
  tokensAMinute?: number;
}

const LIMITS: Limits[] = [
  {
    // SiliconFlow: apecloud/ApeRAG#716 and #817, AIDotNet/OpenDeepWiki#269
    models: /^(?:Pro\/)?BAAI\//,
    texts: 64,
    tooMany: { code: 20042, message: 'input batch size > maximum allowed batch size 64', data: null },
    tokens: 8192,
    tooLong: { code: 20015, message: 'input must have less than 8192 tokens', data: null },
    tokensAMinute: 500_000,
  },
  {
    // DashScope: memodb-io/memobase#142
    models: /^text-embedding-v\d/,
    texts: 10,
    tooMany: error('Value error, batch size is invalid, it should not be larger than 10.: input.contents'),
    tokens: 8192,
    tooLong: error('Range of input length should be [1, 8192]'),
  },
  {
    // Ollama: elara-labs/code-context-engine#87
    models: /^nomic-embed-text/,
    tokens: 2048,
    tooLong: error('the input length exceeds the context length'),
  },
  {
    // Zhipu, which doesn't say what is wrong: MemTensor/MemOS#2121
    models: /^embedding-\d/,
    texts: 64,
    tooMany: error('API 调用参数有误，请检查文档。'),
    tokens: 3072,
    tooLong: error('API 调用参数有误，请检查文档。'),
  },
];

const RATE_LIMITED = {
  message: 'Request was rejected due to rate limiting. Details: TPM limit reached.',
  data: null,
};

export function createEmbeddingService(): (request: EmbeddingRequest) => Reply {
  let spent: { at: number; tokens: number }[] = [];
  return (request) => {
    const [behaviour, status] = request.model.split('-');
    if (behaviour === 'refuse') return { status: Number(status), body: error('向量服务暂时不可用') };
    const limits = LIMITS.find(({ models }) => models.test(request.model));
    if (!limits) return { body: answerEmbeddingRequest(request) };

    const { texts = Infinity, tokensAMinute = Infinity } = limits;
    const lengths = [request.input].flat().map(countTokens);
    if (lengths.length > texts) return { status: 400, body: limits.tooMany };
    if (Math.max(...lengths) > limits.tokens) return { status: 400, body: limits.tooLong };
    const now = Date.now();
    spent = spent.filter(({ at }) => at > now - MINUTE_MS);
    const tokens = sum(lengths);
    if (sum(spent.map((each) => each.tokens)) + tokens > tokensAMinute) {
      return { status: 429, body: RATE_LIMITED };
    }
    spent.push({ at: now, tokens });
    return { body: answerEmbeddingRequest(request) };
  };
}

function error(message: string) {
  return { error: { message } };
}

/** Words are few tokens, while each mark of a dense table or of JSON is one. */
function countTokens(text: string): number {
  return text.match(/[a-z]{1,4}|\S/gi)?.length ?? 0;
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}

export function answerEmbeddingRequest({ input }: Pick<EmbeddingRequest, 'input'>) {
  return { data: [input].flat().map((text, index) => ({ index, embedding: embed(text) })) };
}

function embed(text: string): number[] {
  const vector = new Array<number>(DIMENSIONS).fill(0);
  for (let at = 0; at === 0 || at + WINDOW <= text.length; at++) {
    vector[hash(text.slice(at, at + WINDOW)) % DIMENSIONS]! += 1;
  }
  return vector;
}

function hash(text: string): number {
  let value = 0;
  for (let i = 0; i < text.length; i++) value = (Math.imul(value, 31) + text.charCodeAt(i)) >>> 0;
  return value;
}
