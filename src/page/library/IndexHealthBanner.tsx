import { createEffect, createSignal, For, on, Show } from 'solid-js';
import type { KbDocument } from '../../shared/records/knowledge.ts';
import type { Actions } from '../ui/actions.ts';
import { ConfirmInline } from '../ui/ConfirmInline.tsx';
import { createHostData } from '../ui/hostData.ts';
import { indexHealthNotes } from './indexHealth.ts';

interface IndexHealthBannerProps {
  kbId: number;
  documents: KbDocument[];
  indexing: Actions;
  onReindexed: () => Promise<void>;
}

/** What keeps a base from being searched well, and the press that mends it. */
export function IndexHealthBanner(props: IndexHealthBannerProps) {
  const status = createHostData('index status', (kbId) => desktopAPI.kb.indexStatus(kbId), {
    of: () => props.kbId,
  });
  const config = createHostData('embedding config', () => desktopAPI.kb.getEmbeddingConfig());
  const [message, setMessage] = createSignal('');
  const health = () => indexHealthNotes(status(), config() ?? null);

  const states = () => props.documents.map(({ id, status, chunk_count }) => [id, status, chunk_count]).join();
  createEffect(on(states, () => void status.reload(), { defer: true }));

  const reindex = () => {
    setMessage('');
    return props.indexing.run(
      'reindex knowledge base',
      async () => {
        try {
          const { docs, chunks } = await desktopAPI.kb.reindex(props.kbId);
          setMessage(`重建完成：${docs} 个文档 / ${chunks} 个分块`);
        } finally {
          await Promise.all([status.reload(), props.onReindexed()]);
        }
      },
      (reason) => `重建失败：${reason}`,
    );
  };

  return (
    <Show when={health().reindexable.length + health().notes.length > 0 || message()}>
      <section class="library-health" classList={{ stale: health().reindexable.length > 0 }}>
        <For each={health().reindexable}>
          {(reason) => (
            <p>
              <span class="badge library-status warning">需要重建</span>
              {reason}
            </p>
          )}
        </For>
        <For each={health().notes}>{(note) => <p>{note}</p>}</For>
        <Show when={health().reindexable.length > 0}>
          <div class="library-health-action">
            <ConfirmInline
              class="btn-small"
              question="重建会重新切块并重新调用 embedding API（会产生费用），确定？"
              confirm="确认重建"
              working="重建中..."
              harmless
              disabled={props.indexing.busy || !config()}
              onConfirm={reindex}
            >
              重建索引
            </ConfirmInline>
            <Show when={config() === null}>重建索引前先去设置页配好向量服务</Show>
          </div>
        </Show>
        <Show when={message()}>
          <p role="status">{message()}</p>
        </Show>
      </section>
    </Show>
  );
}
