import './providers.css';
import { createMemo, createSignal, For, onMount, Show } from 'solid-js';
import type { AiProvider } from '../../../shared/records/provider.ts';
import { ProviderForm } from './ProviderForm.tsx';

/** The user's own model providers: the list, and below a row the form that changes it. */
export function ProviderSettings() {
  const [providers, setProviders] = createSignal<AiProvider[]>([]);
  const [openForm, setOpenForm] = createSignal<'add' | number | null>(null);
  const [deletingId, setDeletingId] = createSignal<number | null>(null);
  /** Rows belong to ids: what is being typed in one survives a reload of the list. */
  const ids = createMemo(() => providers().map(({ id }) => id));

  const load = async () => {
    try {
      setProviders(await desktopAPI.settings.getProviders());
    } catch (error) {
      console.error('Failed to load providers:', error);
    }
  };
  onMount(load);

  const closeForm = () => setOpenForm(null);
  const finish = async () => {
    await load();
    closeForm();
  };
  const remove = async (id: number) => {
    setDeletingId(null);
    try {
      await desktopAPI.settings.deleteProvider(id);
      await load();
      if (openForm() === id) closeForm();
    } catch (error) {
      console.error('Failed to delete provider:', error);
    }
  };

  return (
    <div class="provider-settings">
      <div class="provider-list">
        <For each={ids()}>
          {(id) => {
            const provider = () => providers().find((each) => each.id === id)!;
            const isOpen = () => openForm() === id;
            return (
              <>
                <ProviderRow
                  provider={provider()}
                  open={isOpen()}
                  deleting={deletingId() === id}
                  onToggle={() => setOpenForm(isOpen() ? null : id)}
                  onAskDelete={setDeletingId}
                  onDelete={() => remove(id)}
                />
                <Show when={isOpen()}>
                  <ProviderForm provider={provider()} onSaved={finish} onCancel={closeForm} />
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
          <ProviderForm onSaved={finish} onCancel={closeForm} />
        </Show>
      </div>
    </div>
  );
}

interface ProviderRowProps {
  provider: AiProvider;
  /** Its form is shown below. */
  open: boolean;
  deleting: boolean;
  onToggle: () => void;
  /** With null the row keeps its provider. */
  onAskDelete: (id: number | null) => void;
  onDelete: () => void;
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
        {props.provider.display_name}
      </button>
      <Show when={props.provider.is_default === 1}>
        <span class="badge provider-default-badge">默认</span>
      </Show>
      <span class="provider-meta">{props.provider.model_id}</span>
      <span class="provider-row-actions">
        <Show
          when={props.deleting}
          fallback={
            <button
              type="button"
              class="btn btn-ghost provider-delete-btn"
              onClick={() => props.onAskDelete(props.provider.id)}
            >
              删除
            </button>
          }
        >
          <button type="button" class="btn provider-delete-btn confirmed" onClick={() => props.onDelete()}>
            确认删除
          </button>
          <button type="button" class="btn btn-ghost" onClick={() => props.onAskDelete(null)}>
            取消
          </button>
        </Show>
      </span>
    </div>
  );
}
