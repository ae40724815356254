import { beforeEach, describe, expect, it } from 'vitest';
import { getDatabase } from '../../db/index.ts';
import { insertKnowledgeBase } from '../../db/knowledge/bases.ts';
import { insertDocument } from '../../db/knowledge/documents.ts';
import { listPassages, replacePassages, storeVectors } from '../../db/knowledge/passages.ts';
import { normalizeVector } from '../../db/vectors.ts';
import { useLibrary } from '../library.fixture.ts';
import { retrieve, retrieveContext } from './retrieve.ts';
import { invalidateVectorCache } from './searcher.ts';

const library = useLibrary();

/** What the fake service answers for every question: similarity to it is the first number of a passage's vector. */
const QUESTION = [1, 0];
let kbId: number;

beforeEach(() => {
  library.configure('m');
  library.service().intercept = () => ({ body: { data: [{ embedding: QUESTION }] } });
  kbId = insertKnowledgeBase('库', '', 'm').id;
});

interface Sample {
  text: string;
  score?: number;
  tokens?: number;
  model?: string;
}

/** One document with these passages; answers their ids. */
async function store(samples: Sample[], indexVersion = 1): Promise<number[]> {
  const file = { filepath: '/books/a.txt', filename: 'a.txt', file_type: 'txt', file_size: 1 };
  const { id } = insertDocument(kbId, file, String(Math.random()))!;
  const passages = samples.map(({ text, tokens = 10 }) => ({
    content: text,
    headingPath: '',
    tokenCount: tokens,
  }));
  await replacePassages(id, passages, indexVersion, () => {});
  const stored = listPassages(id);
  for (const [i, { score, model = 'm' }] of samples.entries()) {
    if (score === undefined) continue;
    await storeVectors([stored[i]!], [normalizeVector([score, Math.sqrt(1 - score * score)])], model);
  }
  invalidateVectorCache(id);
  return stored.map((passage) => passage.id);
}

const lastLog = () => {
  const row = getDatabase().prepare('SELECT * FROM retrieval_logs ORDER BY id DESC').get() as {
    hits: string;
    query: string;
    scene: string;
  };
  return { ...row, hits: JSON.parse(row.hits) };
};

it('joins what words and meaning find, and notes every search', async () => {
  const [both, similar, worded, weak] = await store([
    { text: '光合作用在叶绿体里进行', score: 0.9 },
    { text: '植物吃什么', score: 0.5 },
    { text: '光合作用的历史', score: 0.1 },
    { text: '无关的一段', score: 0.2 },
  ]);
  const result = await retrieve(kbId, ' 光合作用 ', { scene: 'debug' });
  expect(
    result.chunks.map(({ chunkId, vectorRank, keywordRank }) => [chunkId, vectorRank, keywordRank]),
  ).toEqual([
    [both, 1, expect.any(Number)],
    [worded, 4, expect.any(Number)],
    [similar, 2, null],
  ]);
  expect(result.chunks.map(({ chunkId }) => chunkId)).not.toContain(weak);
  expect(result.context).toBe(
    '[1] 出处：a.txt\n光合作用在叶绿体里进行\n\n[2] 出处：a.txt\n光合作用的历史\n\n[3] 出处：a.txt\n植物吃什么',
  );
  expect(result.sources[0]).toMatchObject({ index: 1, chunk_id: both, doc_filepath: '/books/a.txt' });
  expect(result.stats).toMatchObject({
    scanned: 4,
    vectorHits: 4,
    keywordHits: 2,
    droppedByScore: 1,
    maxScore: expect.closeTo(0.9),
    tokensUsed: 30,
    fts: true,
  });
  expect(lastLog()).toMatchObject({
    scene: 'debug',
    query: '光合作用',
    hits: [{ chunk_id: both, score: 0.9 }, {}, {}],
  });
});

it('scores a passage that is first in both lists with 2/61', async () => {
  await store([{ text: '光合作用', score: 0.9 }]);
  await retrieve(kbId, '光合作用');
  expect(lastLog().hits).toMatchObject([{ rrf: 0.03279, vector_rank: 1, keyword_rank: 1, tokens: 10 }]);
});

it('fills the budget, and leaves out what the caller has', async () => {
  await store([
    { text: '甲'.repeat(250), score: 0.9, tokens: 600 },
    { text: '乙', score: 0.8, tokens: 500 },
    { text: '丙', score: 0.7, tokens: 300 },
  ]);
  const { chunks, stats } = await retrieve(kbId, '?', { maxTokens: 1000 });
  expect(chunks.map(({ tokenCount }) => tokenCount)).toEqual([600, 300]);
  expect(stats).toMatchObject({ tokensUsed: 900, droppedByBudget: 1 });
  const others = await retrieve(kbId, '?', { topK: 0, excludeText: `前文${'甲'.repeat(200)}` });
  expect(others.chunks.map(({ content }) => content)).toEqual(['乙']);
  expect(others.stats).toMatchObject({ droppedDuplicate: 1, droppedByBudget: 1 });
});

it('knows a passage of the caller again, which has a heading more and its indentation less', async () => {
  const section = '光合作用在叶绿体里进行。'.repeat(5);
  await store([{ text: `${section}\n\n书 > 第二节\n\n乙` }, { text: '光合作用需要光' }]);
  const excludeText = `# 第一节\n\n${section.replaceAll('。', '。\n    ')}\n\n# 第二节\n\n乙`;
  const { chunks } = await retrieve(kbId, '光合作用', { excludeText });
  expect(chunks.map(({ content }) => content)).toEqual(['光合作用需要光']);
});

it('finds words of two characters by reading, those with more of them first', async () => {
  const [once, , thrice] = await store([{ text: '细胞' }, { text: '100%' }, { text: '细胞和细胞，细胞' }]);
  const { chunks } = await retrieve(kbId, '细胞 是 什么');
  expect(chunks.map(({ chunkId }) => chunkId)).toEqual([thrice, once]);
});

describe('says why there is nothing', () => {
  it('for a question of blanks, without asking anyone', async () => {
    const { chunks, context, stats } = await retrieve(kbId, '  ');
    expect([chunks, context, stats.note]).toEqual([[], '', '查询为空']);
    expect(lastLog().hits).toEqual([]);
    expect(await retrieveContext(kbId, ' ')).toBe('');
    expect(library.service().requests).toEqual([]);
  });

  it('when the base has no vectors, when all are too far away, and when no word fits', async () => {
    expect((await retrieve(kbId, '甲')).stats.note).toContain('本库没有可检索的向量');
    await store([{ text: '乙', score: 0.2 }]);
    const far = '最高相似度 0.200 低于阈值 0.25，已按阈值丢弃';
    expect((await retrieve(kbId, '甲')).stats.note).toBe(far);
  });

  it('when vectors of another model or of older passages cannot be compared', async () => {
    await store([
      { text: '光合作用', score: 0.9 },
      { text: '光合作用', score: 0.9, model: '' },
    ]);
    const mixed = await retrieve(kbId, '光合作用');
    expect(mixed.stats).toMatchObject({ scanned: 2, skippedModel: 1, vectorHits: 0, keywordHits: 2 });
    expect(mixed.stats.note).toMatch(
      /^本库 2 条向量由 未知（旧版向量） 产出，与当前配置的 m 不可比。向量通道已停用/,
    );
    expect(library.service().requests).toEqual([]);
    await store([{ text: '旧', score: 0.9 }], 0);
    const older = await retrieve(kbId, '光合作用');
    expect(older.stats.legacyChunks).toBe(1);
    expect(older.stats.note).toContain(' 不可比；其中 1 条出自旧版切块规则。');
  });
});

it('fails without a service, and gives no context instead where an answer can do without', async () => {
  await store([{ text: '甲', score: 0.9 }]);
  library.service().intercept = () => ({ status: 500, body: 'broken' });
  await expect(retrieve(kbId, '问题')).rejects.toThrow('Embedding API error: 500 "broken"');
  expect(await retrieveContext(kbId, '问题')).toBe('');
});
