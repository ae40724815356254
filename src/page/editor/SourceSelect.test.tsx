import { render } from 'solid-js/web';
import { afterEach, expect, it, vi } from 'vitest';
import { startTestHost } from '../../bridge/testHost.fixture.ts';
import { saveEmbeddingConfig } from '../../endpoints/embeddingSettings.ts';
import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import { readMapSource } from './mapSource.ts';
import { SourceSelect } from './SourceSelect.tsx';

afterEach(() => vi.restoreAllMocks());

it('says that a chosen base is left out, as long as nothing can be found in it', async () => {
  const host = startTestHost();
  vi.spyOn(host.api.kb, 'list').mockResolvedValue([{ id: 1, name: '生物', chunk_count: 9 } as KnowledgeBase]);
  const noteOf = async (chosen: number | null) => {
    await host.api.settings.setSetting('prompt_kb_5', chosen);
    const source = await readMapSource(5);
    const dispose = render(() => <SourceSelect source={source} />, document.body);
    const note = document.querySelector('[role=alert]')?.textContent;
    dispose();
    return note;
  };
  expect(await noteOf(null)).toBeUndefined();
  expect(await noteOf(1)).toBe('这次用不上知识库：先在设置里配好向量服务');
  saveEmbeddingConfig({ baseUrl: 'http://127.0.0.1:1', apiKey: '', model: 'm' });
  expect(await noteOf(1)).toBeUndefined();
});
