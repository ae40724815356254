import { expect, test, vi } from 'vitest';
import { createMindmap, createNode } from '../../db/maps/mindmaps.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { setLogSink } from '../../shared/log.ts';
import { useSpeechServices } from '../speechServices.fixture.ts';
import { saveTtsConfig } from './config.ts';
import { preWarmPlayback, type SpokenTurn } from './preWarm.ts';

const services = useSpeechServices();

function turn(sentences: string[]): SpokenTurn {
  const { id: mindmap_id } = createMindmap({ title: '图' });
  const slides = [{ title: '页', steps: sentences.map((say) => ({ say })) }];
  const description = JSON.stringify({ __deck: 1, slides });
  const node = createNode({ mindmap_id, title: '光', description });
  return {
    reply: { content: '看这张卡。' },
    appliedNodeChanges: [{ nodeId: node.id }],
    session: { mindmap_id, agent_id: null },
  };
}

/** The texts that the service was asked for, once all is done. */
async function warmed(spoken: SpokenTurn): Promise<{ texts: string[]; summary: string }> {
  const summary = vi.fn();
  setLogSink((level, message) => level === 'info' && message.includes('PreWarm') && summary(message));
  preWarmPlayback(spoken);
  await eventually(() => expect(summary).toHaveBeenCalled());
  const asked = services.speech().requests.filter(({ method }) => method === 'POST');
  return {
    texts: asked.map(({ body }) => (body as { input: { text: string } }).input.text),
    summary: summary.mock.calls[0]![0],
  };
}

const ready = { provider: 'dashscope', dashscope: { api_key: 'k' }, enabled: true } as const;

test('a turn’s narration is made sentence by sentence, a repeated one once', async () => {
  saveTtsConfig(ready);
  const { texts, summary } = await warmed(turn(['光很快。', '光很直。', '光很快。']));
  expect(texts.sort()).toEqual(['光很快。', '光很直。']);
  expect(summary).toBe('[PlaybackPreWarm] 这一回合的口播备好了 2/2 段');
});

test('gives up when the service fails again and again', async () => {
  saveTtsConfig(ready);
  services.speech().intercept = () => ({ status: 400, body: {} });
  const { texts, summary } = await warmed(turn(Array.from({ length: 30 }, (_, i) => `第 ${i} 句。`)));
  // Up to three others were under way when the fourth failed.
  expect(texts.length).toBeLessThanOrEqual(7);
  expect(summary).toContain('0/30 段');
});

test('makes nothing while speech is off, or when nothing was said', async () => {
  saveTtsConfig({ ...ready, enabled: false });
  preWarmPlayback(turn(['说话关着。']));
  saveTtsConfig({ enabled: true });
  preWarmPlayback({ ...turn(['没有回答。']), reply: null });
  expect((await warmed(turn(['光很快。']))).texts).toEqual(['光很快。']);
});
