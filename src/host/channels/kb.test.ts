import { mkdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { useLibrary } from '../../kb/library.fixture.ts';
import { kbHandlers } from './kb.ts';

const library = useLibrary();

test('only documents are opened, whatever path a record holds', async () => {
  const program = library.file('run.sh', '').filepath;
  mkdirSync(`${library.folder()}/folder.pdf`);
  for (const path of [program, `${library.folder()}/folder.pdf`, 'book.pdf', 'https://a.test/b.pdf']) {
    await expect(kbHandlers['kb:openFile'](path)).rejects.toThrow(`Not a document: ${path}`);
  }
});

test('the key of the embedding service stays on the host', async () => {
  expect(kbHandlers['kb:getEmbeddingConfig']()).toBeNull();
  const { id } = await kbHandlers['kb:create']('库');
  await expect(kbHandlers['kb:reindex'](id)).rejects.toThrow('请先配置 Embedding 服务');
  await expect(kbHandlers['kb:query']({ kb_id: id, query: ' ' })).rejects.toThrow('请先配置 Embedding 服务');
  await kbHandlers['kb:saveEmbeddingConfig']({ baseUrl: 'http://a.test/v1', apiKey: 'secret', model: 'm' });
  const view = { baseUrl: 'http://a.test/v1', model: 'm', hasApiKey: true };
  expect(kbHandlers['kb:getEmbeddingConfig']()).toEqual(view);
});
