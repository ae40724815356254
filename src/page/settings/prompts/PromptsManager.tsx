import './prompts.css';
import { createSignal, For, Index, onMount, Show } from 'solid-js';
import type { PromptBlueprint, PromptGroup } from '../../../shared/records/prompt.ts';
import { cleanChannelError } from '../../ui/text.ts';
import { PromptBlockEditor } from './PromptBlockEditor.tsx';

const PROMPT_MODULE_LABELS: Record<string, string> = {
  learning: '学习域 · 上课与复习',
  ai: '导图编辑域',
};

/** Every prompt in the order in which its blocks are joined; the blocks that may be changed can be edited. */
export function PromptsManager() {
  const [groups, setGroups] = createSignal<PromptGroup[]>([]);
  const [selectedId, setSelectedId] = createSignal<string>();
  const [blueprint, setBlueprint] = createSignal<PromptBlueprint>();
  const [error, setError] = createSignal('');

  const attempt = async (run: () => Promise<void>) => {
    setError('');
    try {
      await run();
    } catch (cause) {
      setError(cleanChannelError(cause));
    }
  };
  const loadBlueprint = () =>
    attempt(async () => {
      const id = selectedId();
      if (id === undefined) return;
      const next = await desktopAPI.prompts.blueprint(id);
      if (id === selectedId()) setBlueprint(next);
    });
  const select = (id: string | undefined) => {
    if (id === selectedId()) return;
    setSelectedId(id);
    return loadBlueprint();
  };
  const restoreAll = (id: string) =>
    attempt(async () => {
      await desktopAPI.prompts.revertSpec(id);
      await loadBlueprint();
    });
  onMount(() =>
    attempt(async () => {
      setGroups(await desktopAPI.prompts.groups());
      await select(groups()[0]?.specs[0]?.id);
    }),
  );

  return (
    <div class="prompts-manager">
      <p>左边选一条提示词，右边按拼接顺序逐段改正文。</p>
      <Show when={error()}>
        <p class="error-line">{error()}</p>
      </Show>
      <div class="prompts-columns">
        <nav class="prompt-list sheet" aria-label="提示词清单">
          <For each={groups()}>
            {(group) => (
              <section>
                <h3>{PROMPT_MODULE_LABELS[group.module] ?? group.module}</h3>
                <For each={group.specs}>
                  {(spec) => (
                    <button
                      type="button"
                      class="prompt-item"
                      classList={{ active: spec.id === selectedId() }}
                      aria-current={spec.id === selectedId() ? 'true' : undefined}
                      onClick={() => select(spec.id)}
                    >
                      <span>{spec.title}</span>
                      <small>{spec.blockCount} 段</small>
                      <Show when={spec.overriddenCount > 0}>
                        <span class="prompt-changed">改过 {spec.overriddenCount}</span>
                      </Show>
                    </button>
                  )}
                </For>
              </section>
            )}
          </For>
        </nav>
        <Show when={blueprint()?.id} keyed>
          {(id) => (
            <PromptDetail
              blueprint={blueprint()!}
              onChanged={loadBlueprint}
              onRestoreAll={() => restoreAll(id)}
            />
          )}
        </Show>
      </div>
    </div>
  );
}

interface PromptDetailProps {
  blueprint: PromptBlueprint;
  onChanged: () => Promise<void>;
  onRestoreAll: () => void;
}

function PromptDetail(props: PromptDetailProps) {
  const [asking, setAsking] = createSignal(false);
  const blocks = () => props.blueprint.blocks;

  return (
    <article class="prompt-detail sheet">
      <Show when={props.blueprint.overriddenCount > 0}>
        <header class="prompt-restore-all">
          <Show
            when={asking()}
            fallback={
              <button type="button" class="btn" onClick={() => setAsking(true)}>
                整条恢复出厂
              </button>
            }
          >
            <span>改过的 {props.blueprint.overriddenCount} 段都回到出厂？</span>
            <button
              type="button"
              class="btn btn-danger"
              onClick={() => {
                setAsking(false);
                props.onRestoreAll();
              }}
            >
              恢复
            </button>
            <button type="button" class="btn btn-ghost" onClick={() => setAsking(false)}>
              先不
            </button>
          </Show>
        </header>
      </Show>
      {/* By place: a reload leaves the text that is being typed in another block. */}
      <Index each={blocks()}>
        {(block, place) => (
          <PromptBlockEditor
            specId={props.blueprint.id}
            block={block()}
            startsMessage={place > 0 && blocks()[place - 1]!.role !== block().role}
            onChanged={props.onChanged}
          />
        )}
      </Index>
    </article>
  );
}
