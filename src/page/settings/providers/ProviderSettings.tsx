import './providers.css';
import { createMemo, createSignal, For, Show } from 'solid-js';
import type { AiProvider } from '../../../shared/records/provider.ts';
import { createActions } from '../../ui/actions.ts';
import { ConfirmInline } from '../../ui/ConfirmInline.tsx';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { ProviderForm } from './ProviderForm.tsx';

/** The user's own model providers: the list, and below a row the form that changes it. */
export function ProviderSettings() {
  const providers = createHostData('providers', () => desktopAPI.settings.getProviders());
  const [openForm, setOpenForm] = createSignal<'add' | number | null>(null);
  const changes = createActions();
  /** Rows belong to ids: what is being typed in one survives a reload of the list. */
  const ids = createMemo(() => providers()?.map(({ id }) => id));

  /** The user may have opened another one while this one was saved. */
  const closeForm = (form: 'add' | number) => openForm() === form && setOpenForm(null);
  const finish = async (form: 'add' | number) => {
    await providers.reload();
    closeForm(form);
  };
  const remove = (id: number) =>
    changes.run('delete provider', async () => {
      await desktopAPI.settings.deleteProvider(id);
      await finish(id);
    });

  return (
    <div class="provider-settings">
      <div class="provider-list">
        <For each={ids()}>
          {(id) => {
            const provider = () => providers()!.find((each) => each.id === id)!;
            const isOpen = () => openForm() === id;
            return (
              <>
                <ProviderRow
                  provider={provider()}
                  open={isOpen()}
                  onToggle={() => setOpenForm(isOpen() ? null : id)}
                  onDelete={() => remove(id)}
                />
                <Show when={isOpen()}>
                  <ProviderForm
                    provider={provider()}
                    onSaved={() => finish(id)}
                    onCancel={() => closeForm(id)}
                  />
                </Show>
              </>
            );
          }}
        </For>
        <Show
          when={openForm() === 'add'}
          fallback={
            <button type="button" class="provider-add" onClick={() => setOpenForm('add')}>
              + 新增提供商
            </button>
          }
        >
          <ProviderForm
            isDefaultMissing={!providers()?.some(({ is_default }) => is_default === 1)}
            onSaved={() => finish('add')}
            onCancel={() => closeForm('add')}
          />
        </Show>
      </div>
      <ErrorLine text={changes.error || providers.error} />
    </div>
  );
}

interface ProviderRowProps {
  provider: AiProvider;
  /** Its form is shown below. */
  open: boolean;
  onToggle: () => void;
  onDelete: () => Promise<unknown>;
}

function ProviderRow(props: ProviderRowProps) {
  return (
    <div class="provider-row" classList={{ active: props.open }}>
      <button
        type="button"
        class="provider-name row-name"
        aria-expanded={props.open}
        onClick={() => props.onToggle()}
      >
        {props.provider.display_name.trim() || props.provider.model_id}
      </button>
      <Show when={props.provider.is_default === 1}>
        <span class="badge provider-default-badge">默认</span>
      </Show>
      <span class="provider-meta">{props.provider.model_id}</span>
      <span class="provider-row-actions">
        <ConfirmInline class="provider-delete-btn" confirm="确认删除" onConfirm={props.onDelete}>
          删除
        </ConfirmInline>
      </span>
    </div>
  );
}
