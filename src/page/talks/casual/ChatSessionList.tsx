/*
 * Lists the chats of a map and lets each be opened, renamed or removed through the chat object it
 * is given. One signal here decides which row shows its title form instead of its buttons. Errors
 * of the chat and of the list's own loading share one line, the chat's first.
 */
import { createSignal, For, Show } from 'solid-js';
import type { CasualSessionEntry } from '../../../shared/records/casual.ts';
import { ConfirmInline } from '../../ui/ConfirmInline.tsx';
import { isComposing } from '../../ui/composing.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { formatShortDateTime } from '../../ui/text.ts';
import type { CasualChat } from './casualChat.ts';

/** Every chat of the map, the latest first. */
export function ChatSessionList(props: { chat: CasualChat; onPick: () => void }) {
  const { chat } = props;
  // 0 stands for no row. With a single id, starting to rename a second chat closes the form of the
  // first and drops what was typed there.
  const [renamedId, setRenamedId] = createSignal(0);

  return (
    <div class="casual-chats">
      <ErrorLine text={chat.error() || chat.sessions.error} />
      <Show when={chat.sessions()?.length === 0}>
        <p class="casual-note">还没聊过。在下边写一句发出去就行。</p>
      </Show>
      <ul>
        <For each={chat.sessions()}>
          {(entry) => (
            <li classList={{ on: entry.id === chat.session()?.id }}>
              <Show
                when={renamedId() !== entry.id}
                fallback={
                  <TitleForm
                    title={entry.title}
                    onSave={(title) => chat.rename(entry.id, title)}
                    onClose={() => setRenamedId(0)}
                  />
                }
              >
                <button
                  type="button"
                  class="casual-chat"
                  aria-current={entry.id === chat.session()?.id}
                  title="看这段会话里说过的话"
                  onClick={() => {
                    // Needed even though the panel turns back by itself when the session changes:
                    // picking the chat that is already open changes no id, and the list would
                    // stay.
                    props.onPick();
                    void chat.pick(entry.id);
                  }}
                >
                  <strong>{entry.title || '随聊'}</strong>
                  <small>{subtitle(entry)}</small>
                </button>
                <button
                  type="button"
                  class="btn btn-ghost btn-small"
                  title="这段聊的是什么，改成你叫它的名字"
                  onClick={() => setRenamedId(entry.id)}
                >
                  改名
                </button>
                <ConfirmInline
                  class="btn-small"
                  title="删掉这段会话"
                  confirm="确认删除"
                  onConfirm={() => chat.remove(entry.id)}
                >
                  删除
                </ConfirmInline>
              </Show>
            </li>
          )}
        </For>
      </ul>
    </div>
  );
}

const subtitle = ({ updated_at, status }: CasualSessionEntry) =>
  `${formatShortDateTime(updated_at)}${status === 'closed' ? ' · 已整理' : ''}`;

interface TitleFormProps {
  title: string;
  onSave: (title: string) => void;
  onClose: () => void;
}

/**
 * Edits a title in a plain input that is read only on saving, so leaving by Escape or the cancel
 * button needs no undoing.
 */
function TitleForm(props: TitleFormProps) {
  let input!: HTMLInputElement;
  // Hands over the text as typed, even when empty, and closes without waiting for the rename to be
  // done.
  const save = () => {
    props.onSave(input.value);
    props.onClose();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter picks a candidate and Escape drops it; neither may
    // save or close the form.
    if (isComposing(event)) return;
    if (event.key === 'Enter') save();
    if (event.key === 'Escape') props.onClose();
  };
  // The ref is filled only when the markup below is built, so the selection has to wait until this
  // function has returned.
  queueMicrotask(() => input.select());

  return (
    <>
      <input
        ref={input}
        class="form-input"
        aria-label="会话的名字"
        value={props.title}
        onKeyDown={onKeyDown}
      />
      <button type="button" class="btn btn-small btn-primary" onClick={save}>
        保存
      </button>
      <button type="button" class="btn btn-small btn-ghost" onClick={() => props.onClose()}>
        取消
      </button>
    </>
  );
}
