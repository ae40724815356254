import './prompts.css';
import { createSignal, For, Index, Show } from 'solid-js';
import type { PromptBlueprint } from '../../../shared/records/prompt.ts';
import { createActions } from '../../ui/actions.ts';
import { ConfirmInline } from '../../ui/ConfirmInline.tsx';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { useNarrowScreen } from '../../ui/narrowScreen.ts';
import { hasDraft } from './drafts.ts';
import { PromptBlockEditor } from './PromptBlockEditor.tsx';

const PROMPT_MODULE_LABELS: Record<string, string> = {
  learning: '学习域 · 上课与复习',
  ai: '导图编辑域',
};

/** Every prompt in the order in which its blocks are joined; the blocks that may be changed can be edited. */
export function PromptsManager() {
  const isNarrow = useNarrowScreen();
  const groups = createHostData('prompts', () => desktopAPI.prompts.groups());
  const [chosenId, setChosenId] = createSignal<string>();
  const selectedId = () => chosenId() ?? groups()?.[0]?.specs[0]?.id;
  const blueprint = createHostData('prompt', (id) => desktopAPI.prompts.blueprint(id), {
    of: selectedId,
    keepsLast: true,
  });
  const changes = createActions();
  const restoreAll = (id: string) =>
    changes.run('restore the prompt', async () => {
      await desktopAPI.prompts.revertSpec(id);
      await blueprint.reload();
    });

  return (
    <div class="prompts-manager">
      <p>{isNarrow() ? '上面选一条提示词，下面' : '左边选一条提示词，右边'}按拼接顺序逐段改正文。</p>
      <ErrorLine text={changes.error || groups.error || blueprint.error} />
      <div class="settings-columns">
        <nav class="settings-list sheet" aria-label="提示词清单">
          <For each={groups()}>
            {(group) => (
              <section>
                <h3>{PROMPT_MODULE_LABELS[group.module] ?? group.module}</h3>
                <For each={group.specs}>
                  {(spec) => (
                    <button
                      type="button"
                      class="settings-entry"
                      classList={{ active: spec.id === selectedId() }}
                      aria-current={spec.id === selectedId() ? 'true' : undefined}
                      onClick={() => setChosenId(spec.id)}
                    >
                      <span>{spec.title}</span>
                      <small>{spec.blockCount} 段</small>
                      <Show when={hasDraft(spec.id)}>
                        <span class="settings-changed">没保存</span>
                      </Show>
                      <Show when={spec.overriddenCount > 0}>
                        <span class="settings-changed">改过 {spec.overriddenCount}</span>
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
              onChanged={blueprint.reload}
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
  onRestoreAll: () => Promise<unknown>;
}

function PromptDetail(props: PromptDetailProps) {
  const blocks = () => props.blueprint.blocks;

  return (
    <article class="prompt-detail sheet">
      <Show when={props.blueprint.overriddenCount > 0}>
        <header class="prompt-restore-all">
          <ConfirmInline
            question={`改过的 ${props.blueprint.overriddenCount} 段都回到出厂？`}
            confirm="恢复"
            cancel="先不"
            onConfirm={props.onRestoreAll}
          >
            整条恢复出厂
          </ConfirmInline>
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
