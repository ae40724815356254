import { createHash } from 'node:crypto';
import { readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { getDatabase } from '../db/index.ts';
import { getKnowledgeBase } from '../db/knowledge/bases.ts';
import {
  getDocument,
  insertDocument,
  listDocuments,
  reorderDocuments,
  setChunkCount,
} from '../db/knowledge/documents.ts';
import { listPassages, removeLeftPassages, replacePassages, storeVectors } from '../db/knowledge/passages.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import type { KbDocument } from '../shared/records/knowledge.ts';
import { CHUNK_INDEX_VERSION } from './chunks/chunkDocument.ts';
import { closeInterruptedDocuments, deleteDocument, retryDocument, uploadDocument } from './documents.ts';
import {
  createKnowledgeBase,
  deleteKnowledgeBase,
  indexStatus,
  reindexKnowledgeBase,
} from './knowledgeBases.ts';
import { useLibrary } from './library.fixture.ts';
import { epubOf, pdfOf } from './parse/documents.fixture.ts';

const library = useLibrary();

const count = (table: string) => getDatabase().prepare(`SELECT COUNT(*) FROM ${table}`).pluck().get();
const counts = () => ['document_chunks', 'chunk_fts', 'chunk_embeddings'].map(count);
const contents = (docId: number) =>
  getDatabase()
    .prepare('SELECT content FROM document_chunks WHERE doc_id = ? ORDER BY chunk_index')
    .pluck()
    .all(docId);
const settled = (docId: number) =>
  eventually(() => {
    const document = getDocument(docId)!;
    expect(document.status).not.toBe('indexing');
    return document;
  });

it('reads a document first and finds out about its vectors later', async () => {
  const { id: kbId } = createKnowledgeBase('植物');
  const file = library.file('光合作用.txt', '光合作用发生在叶绿体。');
  const document = await uploadDocument(kbId, file);
  expect(document).toMatchObject({
    status: 'indexing',
    chunk_count: 1,
    error_message: '',
    content_hash: createHash('sha256').update('光合作用发生在叶绿体。').digest('hex'),
  });
  expect(await settled(document.id)).toMatchObject({
    status: 'error',
    chunk_count: 1,
    error_message: '还没配置向量服务，检索没建；配好后点重试',
  });

  library.configure();
  rmSync(file.filepath);
  expect(await retryDocument(document.id)).toMatchObject({ status: 'indexing', error_message: '' });
  expect(await settled(document.id)).toMatchObject({ status: 'ready', chunk_count: 1 });
  expect(library.embedded()).toEqual([['光合作用 > 章节 1\n\n光合作用发生在叶绿体。']]);
  expect(getKnowledgeBase(kbId)).toMatchObject({ doc_count: 1, chunk_count: 1, embedding_model: 'embed' });
  expect(await indexStatus(kbId)).toEqual({ chunkCount: 1, legacyChunks: 0, models: ['embed'], fts: true });
});

it('takes the same bytes once into a base, whatever their name, and into another one too', async () => {
  const [first, second] = [createKnowledgeBase('一'), createKnowledgeBase('二')];
  const [a, b] = [library.file('a.txt', '同样的内容'), library.file('b.txt', '同样的内容')];
  const uploads = await Promise.allSettled([uploadDocument(first.id, a), uploadDocument(first.id, b)]);
  expect(uploads.filter(({ status }) => status === 'fulfilled')).toHaveLength(1);
  await expect(uploadDocument(first.id, b)).rejects.toThrow('该文件已存在于知识库中');
  await expect(uploadDocument(second.id, b)).resolves.toMatchObject({ kb_id: second.id });
  await expect(uploadDocument(99, b)).rejects.toThrow('这个知识库已经不在了');
});

it('keeps a document that it cannot read, with the reason', async () => {
  const { id: kbId } = createKnowledgeBase('坏文件');
  const cases = [
    [library.file('a.pptx', 'x'), 'Unsupported file type: pptx'],
    [library.file('b.pdf', 'y'), '这份文件打不开，可能已损坏或没下载完整'],
    [library.file('c.txt', ' \n'), '未能从该文档解析出任何可索引内容'],
  ] as const;
  for (const [file, message] of cases) await expect(uploadDocument(kbId, file)).rejects.toThrow(message);
  await expect(uploadDocument(kbId, { ...cases[0][0], filepath: '/nowhere' })).rejects.toThrow('ENOENT');
  expect(listDocuments(kbId).map(({ status, error_message }) => [status, error_message])).toEqual(
    cases.map(([, message]) => ['error', expect.stringContaining(message)]),
  );
  expect(getKnowledgeBase(kbId)).toMatchObject({ doc_count: 3, chunk_count: 0 });
  await expect(retryDocument(99)).rejects.toThrow('Document not found');
});

describe('reading again', () => {
  const upload = async (name: string, text: string): Promise<KbDocument> => {
    const base = createKnowledgeBase('库');
    const document = await uploadDocument(base.id, library.file(name, text));
    return settled(document.id);
  };

  it('puts the new passages in the place of the old ones', async () => {
    library.configure();
    const { id, kb_id } = await upload('a.txt', '旧的内容');
    writeFileSync(join(library.folder(), 'a.txt'), '新的内容');
    const twice = [reindexKnowledgeBase(kb_id), reindexKnowledgeBase(kb_id)];
    expect(await Promise.all(twice)).toEqual([
      { docs: 1, chunks: 1 },
      { docs: 1, chunks: 1 },
    ]);
    expect(contents(id)).toEqual(['新的内容']);
    await eventually(() => expect(counts()).toEqual([1, 1, 1]));
  });

  it('gives vectors to the new passages also while those of the old ones are on their way', async () => {
    library.configure();
    let answerFirst = () => {};
    const first = new Promise<undefined>((resolve) => {
      answerFirst = () => resolve(undefined);
    });
    library.service().intercept = ({ body }) => (JSON.stringify(body).includes('第一稿') ? first : undefined);
    const { id: kbId } = createKnowledgeBase('库');
    const { id } = await uploadDocument(kbId, library.file('a.txt', '第一稿'));
    writeFileSync(join(library.folder(), 'a.txt'), '第二稿');
    const again = reindexKnowledgeBase(kbId);
    await eventually(() => expect(contents(id)).toEqual(['第二稿']));
    answerFirst();
    await again;
    await settled(id);
    expect((await indexStatus(kbId)).models).toEqual(['embed']);
  });

  it('leaves the old ones when the file is gone', async () => {
    library.configure();
    const { id, kb_id } = await upload('a.txt', '唯一的一份');
    renameSync(join(library.folder(), 'a.txt'), join(library.folder(), 'moved.txt'));
    library.configure('newer');
    await expect(reindexKnowledgeBase(kb_id)).rejects.toThrow('重建索引失败：1 个文档全部未能完成');
    expect(getDocument(id)).toMatchObject({ status: 'error', chunk_count: 1 });
    expect(getDocument(id)!.error_message).toContain('ENOENT');
    expect([contents(id), counts()]).toEqual([['唯一的一份'], [1, 1, 1]]);
    // Else its old vector would keep the whole base from being searched by meaning.
    expect((await indexStatus(kb_id)).models).toEqual(['newer']);
  });

  it('is one reading for all who ask meanwhile', async () => {
    const base = createKnowledgeBase('库');
    const uploading = uploadDocument(base.id, library.file('a.txt', '只存一次'));
    const { id } = await eventually(() => {
      const [document] = listDocuments(base.id);
      expect(document).toBeDefined();
      return document!;
    });
    await Promise.all([uploading, retryDocument(id)]);
    expect(contents(id)).toEqual(['只存一次']);
  });
});

it('lets the latest settings win over vectors that are still being made', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  library.configure('slow');
  let answerSlow = () => {};
  const slow = new Promise<void>((resolve) => {
    answerSlow = resolve;
  });
  library.service().intercept = ({ body }) =>
    (body as { model: string }).model === 'slow' ? slow.then(() => undefined) : undefined;
  const { id } = await uploadDocument(kbId, library.file('a.txt', '甲'));
  library.configure('fast');
  await retryDocument(id);
  expect(await settled(id)).toMatchObject({ status: 'ready' });
  answerSlow();
  const requests = library.service().requests.length;
  await retryDocument(id);
  await settled(id);
  // The text is known by now, so nothing but the late answer could have come.
  expect(library.service().requests).toHaveLength(requests);
  expect((await indexStatus(kbId)).models).toEqual(['fast']);
});

it('deletes everything of a document or a base, also of one that is still being read', async () => {
  library.configure();
  const { id: kbId } = createKnowledgeBase('库');
  const long = Array.from({ length: 200 }, (_, i) => `第${i + 1}章\n${'长'.repeat(300)}`).join('\n\n');
  const [first, second] = [
    await uploadDocument(kbId, library.file('a.txt', long)),
    await uploadDocument(kbId, library.file('b.txt', '短')),
  ];
  await Promise.all([settled(first.id), settled(second.id)]);
  deleteDocument(first.id);
  expect(getKnowledgeBase(kbId)).toMatchObject({ doc_count: 1, chunk_count: 1 });
  await eventually(() => expect(counts()).toEqual([1, 1, 1]));

  const reading = uploadDocument(kbId, library.file('c.txt', `${long}。`));
  await eventually(() => expect(listDocuments(kbId)).toHaveLength(2));
  deleteKnowledgeBase(kbId);
  await expect(reading).rejects.toThrow('这份文档已经删除');
  await eventually(() => expect(counts()).toEqual([0, 0, 0]));
  expect([count('documents'), count('knowledge_bases')]).toEqual([0, 0]);
  deleteDocument(99);
});

it('stops storing the vectors of a book when they are wanted no more', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  const { id } = insertDocument(kbId, library.file('a.txt', ''), 'hash')!;
  const passages = Array.from({ length: 500 }, () => ({ content: '甲', headingPath: '', tokenCount: 1 }));
  await replacePassages(id, passages, CHUNK_INDEX_VERSION, () => {});
  const vectors = passages.map(() => new Float32Array([1]));
  expect(await storeVectors(listPassages(id), vectors, 'old', () => false)).toBe(false);
  expect(count('chunk_embeddings')).toBeLessThan(500);
});

it('clears away what belongs to no document, but not what is just being stored', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  const { id } = insertDocument(kbId, library.file('a.txt', ''), 'hash')!;
  const passages = Array.from({ length: 100 }, () => ({ content: '甲', headingPath: '', tokenCount: 1 }));
  const storing = replacePassages(id, passages, CHUNK_INDEX_VERSION, () => {});
  await removeLeftPassages();
  expect(await storing).toBe(true);
  expect(counts()).toEqual([100, 100, 0]);
});

it('also removes keyword rows of earlier versions, which have other row ids', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  const { id } = await uploadDocument(kbId, library.file('a.txt', '旧版的一行'));
  getDatabase().exec('DELETE FROM chunk_fts');
  getDatabase().exec(
    'INSERT INTO chunk_fts (rowid, chunk_id, body) SELECT id + 5, id, content FROM document_chunks',
  );
  deleteDocument(id);
  expect(counts()).toEqual([0, 0, 0]);
});

it('puts documents in a new order', () => {
  const [kb, other] = [createKnowledgeBase('库').id, createKnowledgeBase('别的').id];
  const add = (kbId: number, name: string) =>
    insertDocument(kbId, { filepath: '', filename: name, file_type: 'txt', file_size: 1 }, name)!.id;
  const [a, b, c] = [add(kb, 'a'), add(kb, 'b'), add(kb, 'c')];
  const foreign = add(other, 'x');
  const order = (ids: number[]) => reorderDocuments(kb, ids).map(({ id }) => id);
  expect(order([c, foreign, a])).toEqual([c, a, b]);
  expect(order([])).toEqual([c, a, b]);
  expect(order([a, b, a])).toEqual([b, a, c]);
  const d = add(kb, 'd');
  expect(order([])).toEqual([b, a, c, d]);
});

it('offers to go on with what the last run of the program left unfinished', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  const file = library.file('a.txt', '接着读');
  const { id } = insertDocument(kbId, file, 'hash')!;
  closeInterruptedDocuments();
  expect(getDocument(id)).toMatchObject({
    status: 'error',
    error_message: '上次退出时还没处理完，点重试接着来',
  });
  await retryDocument(id);
  expect(contents(id)).toEqual(['接着读']);

  // It ended while the passages were being stored: not all of them are there.
  setChunkCount(id, 2);
  writeFileSync(file.filepath, '从头再读');
  await retryDocument(id);
  expect(contents(id)).toEqual(['从头再读']);
});

it('remembers what of a document could not be read', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  const text = '叶子吸收阳光，把水和空气变成糖。'.repeat(4);
  const { id } = await uploadDocument(kbId, library.file('半本.pdf', pdfOf([[{ text, y: 700 }], [], []])));
  expect(getDocument(id)!.notice).toBe('第 2–3 页没有文字，可能是扫描的图片');
});

it('survives odd and hostile files, and unpacks none of them to the disk', async () => {
  const { id: kbId } = createKnowledgeBase('库');
  library.configure();
  const files = [
    library.file('blanks.md', `# a${' '.repeat(1e5)}b\n正文`),
    library.file('header.md', `|${'甲'.repeat(1e5)}|\n|-|\n${'|乙|\n'.repeat(500)}`),
    library.file('heading.md', `# ${'长'.repeat(9000)}\n正文`),
    library.file(
      'brackets.epub',
      epubOf({ 'a.xhtml': '<'.repeat(1e6), '../../x': '不该写出来' }, ['a.xhtml']),
    ),
  ];
  const before = readdirSync(library.folder(), { recursive: true });
  for (const file of files) {
    const { id } = await uploadDocument(kbId, file);
    deleteDocument(id);
  }
  expect(readdirSync(library.folder(), { recursive: true }).sort()).toEqual(
    [...before, 'epub-resources'].sort(),
  );
  expect(
    Math.max(
      ...library
        .embedded()
        .flat()
        .map((text) => text.length),
    ),
  ).toBeLessThanOrEqual(8000);
});
