import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { EmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { setEmbeddingTokenRefresher } from './embeddingRequest.ts';
import { embed, embeddingText } from './embeddings.ts';
import { useLibrary } from './library.fixture.ts';

const library = useLibrary();
let model = 0;
/** Another model each time: texts that a test has embedded are known in the next. */
const config = (apiKey = 'secret-key'): EmbeddingConfig => ({
  baseUrl: `${library.service().url}/v1/embeddings/`,
  apiKey,
  model: `embed-${++model}`,
});
const texts = (count: number) => Array.from({ length: count }, (_, i) => `第${i}段讲${i * i}`);

/** A minute of a service passes in a moment. */
const SPEED = vi.hoisted(() => 100);
vi.mock('node:timers/promises', () => ({
  setTimeout: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms / SPEED)),
}));

it('asks for twenty texts at a time, in any order of the answer, and for known ones not again', async () => {
  const service = config();
  const ordered = await embed(texts(45), service);
  expect(library.embedded().map(({ length }) => length)).toEqual([20, 20, 5]);

  library.service().intercept = ({ body }) => {
    const { input } = body as { input: string[] };
    const data = input.map((text, index) => ({ index, embedding: [text.length, 1] }));
    return { body: { data: data.reverse() } };
  };
  const reversed = await embed(['a', 'bbb'], service);
  expect(reversed.map((vector) => vector[0]! / vector[1]!)).toEqual([1, expect.closeTo(3)]);
  expect(await embed([...texts(2), 'cc'], service).catch(String)).toContain('同一批 embedding 维度不一致');
  expect(library.embedded().at(-1)).toEqual(['cc']);
  expect(ordered[7]!.reduce((sum, value) => sum + value * value, 0)).toBeCloseTo(1, 5);
});

it('asks once more for each text when a batch fails, and gives up with the first that fails', async () => {
  library.service().intercept = () => ({ status: 503, body: 'busy' });
  await expect(embed(texts(3), config())).rejects.toThrow('Embedding API error: 503 "busy"');
  expect(library.embedded()).toEqual([texts(3), texts(1)]);
});

it('takes a new token for a refused one, and keeps it for the rest of the texts', async () => {
  library.service().intercept = ({ headers: { authorization } }) =>
    authorization === 'Bearer new' ? undefined : { status: 401, body: `who is ${authorization}?` };
  const failure = '密钥不对或已经失效，请在设置中重新填写（Embedding API error: 401 "who is Bearer ***?"）';
  await expect(embed(texts(25), config())).rejects.toThrow(failure);
  expect(library.embedded()).toHaveLength(1);

  setEmbeddingTokenRefresher(async () => 'new');
  await embed(texts(25), config());
  expect(
    library
      .service()
      .requests.slice(1)
      .map(({ headers }) => headers.authorization),
  ).toEqual(['Bearer secret-key', 'Bearer new', 'Bearer new']);
  setEmbeddingTokenRefresher(async () => Promise.reject(new Error('offline')));
  await expect(embed(texts(1), config())).rejects.toThrow(failure);
  setEmbeddingTokenRefresher(null);
});

it('says that a service cannot be reached, or that something else is there', async () => {
  const nowhere = { ...config(), baseUrl: 'http://127.0.0.1:1' };
  await expect(embed(['a'], nowhere)).rejects.toThrow(/^连不上向量服务 http:\/\/127\.0\.0\.1:1：/);
  library.service().intercept = () => ({ type: 'text/html', body: Buffer.from('<html>') });
  await expect(embed(['a'], config())).rejects.toThrow('请检查服务地址');
  library.service().intercept = () => ({ body: { disks: ['secret'] } });
  await expect(embed(['a'], config())).rejects.toThrow(
    /^向量服务的回答读不懂，请检查服务地址（多半以 \/v1 结尾）$/,
  );
});

it('follows no service to another address', async () => {
  const inner = createServer((_, response) => response.end('{"error":"secret"}')).listen(0, '127.0.0.1');
  await once(inner, 'listening');
  const { port } = inner.address() as AddressInfo;
  const outer = createServer((_, response) =>
    response.writeHead(307, { location: `http://127.0.0.1:${port}/` }).end(),
  ).listen(0, '127.0.0.1');
  await once(outer, 'listening');
  const baseUrl = `http://127.0.0.1:${(outer.address() as AddressInfo).port}`;
  const failure = await embed(['a'], { ...config(), baseUrl }).catch(String);
  for (const server of [inner, outer]) server.close();
  expect(failure).toContain(`连不上向量服务 ${baseUrl}`);
});

it('shortens the place of a passage, never the passage, to what a service takes', () => {
  const passage = { headingPath: '长'.repeat(9000), content: '文'.repeat(7000) };
  expect(embeddingText(passage)).toBe(`${'长'.repeat(998)}\n\n${passage.content}`);
  expect(embeddingText({ headingPath: '', content: 'a' })).toBe('a');
  expect(embeddingText({ headingPath: '题', content: 'a'.repeat(8000) })).toHaveLength(8000);
});

describe('the limits of services', () => {
  const like = (model: string) => ({ ...config(), model });
  const sizes = () => library.embedded().map(({ length }) => length);
  afterEach(() => vi.restoreAllMocks());

  it('lets many books wait until a busy service takes the rest of them, and no question', async () => {
    const start = Date.now();
    vi.spyOn(Date, 'now').mockImplementation(() => start + (performance.now() - begun) * SPEED);
    const begun = performance.now();
    const passages = (book: number) => texts(60).map((text) => `${book}${text}`.padEnd(4000, '书'));
    const read = (book: number) => embed(passages(book), like('BAAI/bge-m3'), { patient: true });
    const books = await Promise.all([...Array(8).keys()].map(read));
    expect(books.map(({ length }) => length)).toEqual(Array(8).fill(60));

    library.service().requests.length = 0;
    await expect(embed(['问题'], like('refuse-429'))).rejects.toThrow('Embedding API error: 429');
    expect(sizes()).toEqual([1]);
  });

  it('sends half as many texts from then on when there were too many', async () => {
    await embed(texts(45), like('text-embedding-v4'));
    expect(sizes()).toEqual([20, ...Array(20).fill(1), 10, 10, 5]);
    await embed(texts(60).slice(45), like('text-embedding-v4'));
    expect(sizes().slice(-2)).toEqual([10, 5]);
  });

  it.each(['nomic-embed-text', 'embedding-3'])(
    'takes the beginning of what is too dense for %s',
    async (name) => {
      const table = '1|2|'.repeat(1000);
      const vectors = await embed(['前文', table, '后文', '末尾'], like(name));
      expect(vectors).toHaveLength(4);
      expect(library.embedded().at(-1)).toEqual(['末尾']);
      await embed(texts(20), like(name));
      expect(sizes().at(-1)).toBe(20);
    },
  );

  it('shows what a service says in place of vectors', async () => {
    await expect(embed(['a'], like('refuse-200'))).rejects.toThrow(
      'Embedding API error: 200 {"error":{"message":"向量服务暂时不可用"}}',
    );
  });
});
