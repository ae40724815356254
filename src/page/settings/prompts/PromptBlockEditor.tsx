import Check from 'lucide-solid/icons/check';
import Eye from 'lucide-solid/icons/eye';
import Pencil from 'lucide-solid/icons/pencil';
import Undo from 'lucide-solid/icons/undo-2';
import X from 'lucide-solid/icons/x';
import { type Component, createSignal, onMount, Show } from 'solid-js';
import type { ResolvedPromptBlock } from '../../../shared/records/prompt.ts';
import { createActions } from '../../ui/actions.ts';
import { overtakenText } from '../../ui/draft.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { IconButton } from '../../ui/IconButton.tsx';
import { draftOf, dropDraft, isOvertaken, keepDraft } from './drafts.ts';

const PROMPT_ACTION_ICONS = { edit: Pencil, restore: Undo, factory: Eye, save: Check, cancel: X };
const MIN_ROWS = 6;

interface PromptBlockEditorProps {
  specId: string;
  block: ResolvedPromptBlock;
  /** The first block of the user's turn, after those of the system. */
  startsMessage: boolean;
  onChanged: () => Promise<void>;
}

export function PromptBlockEditor(props: PromptBlockEditorProps) {
  const changes = createActions();
  const [factoryShown, setFactoryShown] = createSignal(false);
  const draft = () => draftOf(props.block.id);
  const editing = () => draft() !== undefined;
  let section!: HTMLElement;

  const type = (text: string) => keepDraft(props.specId, props.block, text);
  const edit = () => {
    changes.clearError();
    setFactoryShown(false);
    type(props.block.effectiveText);
    section.querySelector('textarea')!.focus({ preventScroll: true });
  };
  const cancel = () => {
    changes.clearError();
    dropDraft(props.block.id);
  };
  const save = () => {
    const { specId, block } = props;
    const isTold = isOvertaken(block);
    return changes.run('save the prompt', async () => {
      await props.onChanged();
      // The notice comes first; who presses again has read it.
      if (isOvertaken(props.block) && !isTold) return;
      const result = await desktopAPI.prompts.set(specId, block.id, draft()!, props.block.effectiveText);
      if (!result.ok) throw new Error(result.error || '没能保存');
      await props.onChanged();
      dropDraft(block.id);
    });
  };
  const restore = () =>
    changes.run('restore the prompt', async () => {
      await desktopAPI.prompts.revertBlock(props.block.id);
      await props.onChanged();
    });

  return (
    <section
      ref={section}
      class="prompt-block"
      classList={{ editing: editing(), 'new-message': props.startsMessage }}
    >
      <Show when={editing() || props.block.overridden || props.block.globallyEditable}>
        <div class="prompt-actions">
          <Show
            when={editing()}
            fallback={
              <>
                <Show when={props.block.overridden}>
                  <PromptIconButton
                    icon="factory"
                    label={factoryShown() ? '收起出厂原文' : '看出厂原文'}
                    onClick={() => setFactoryShown(!factoryShown())}
                  />
                  <PromptIconButton
                    icon="restore"
                    label="恢复这一段"
                    disabled={changes.busy}
                    onClick={restore}
                  />
                </Show>
                <Show when={props.block.globallyEditable}>
                  <PromptIconButton icon="edit" label="改这一段" onClick={edit} />
                </Show>
              </>
            }
          >
            <PromptIconButton icon="save" label="保存" disabled={changes.busy} onClick={save} />
            <PromptIconButton icon="cancel" label="取消" disabled={changes.busy} onClick={cancel} />
          </Show>
        </div>
      </Show>
      <Show when={editing()} fallback={<pre>{props.block.effectiveText}</pre>}>
        <PromptTextArea text={draft()!} onInput={type} />
      </Show>
      <Show when={factoryShown() && props.block.overridden && !editing()}>
        <pre class="well prompt-factory">{props.block.factoryText}</pre>
      </Show>
      <ErrorLine text={changes.error || (isOvertaken(props.block) ? overtakenText('这一段') : '')} />
    </section>
  );
}

/** As tall as its text. It never shrinks, which would move the page under the hands of whoever types. */
function PromptTextArea(props: { text: string; onInput: (text: string) => void }) {
  let area!: HTMLTextAreaElement;
  const grow = () => {
    area.style.minHeight = `${area.scrollHeight + area.offsetHeight - area.clientHeight}px`;
  };
  onMount(grow);
  return (
    <textarea
      ref={area}
      class="form-input"
      spellcheck={false}
      rows={Math.max(MIN_ROWS, props.text.split('\n').length + 1)}
      value={props.text}
      onInput={(event) => {
        props.onInput(event.currentTarget.value);
        grow();
      }}
    />
  );
}

interface PromptIconButtonProps {
  icon: keyof typeof PROMPT_ACTION_ICONS;
  label: string;
  disabled?: boolean;
  onClick: () => void;
}

function PromptIconButton(props: PromptIconButtonProps) {
  const Icon: Component<{ size: number }> = PROMPT_ACTION_ICONS[props.icon];
  return (
    <IconButton label={props.label} disabled={props.disabled} onClick={props.onClick}>
      <Icon size={15} />
    </IconButton>
  );
}
