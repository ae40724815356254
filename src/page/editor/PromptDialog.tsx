import { createSignal, Show } from 'solid-js';
import { createQueue } from '../../shared/queue.ts';
import { VoiceInputButton } from '../panel/ToolButtons.tsx';
import { isComposing } from '../ui/composing.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { Modal } from '../ui/Modal.tsx';
import { useVoiceInput } from '../voice/useVoiceInput.ts';
import type { MapSource } from './mapSource.ts';
import { SourceSelect } from './SourceSelect.tsx';

/** More than one would write again without a sigh. */
const LONG_ANSWER_CHARS = 15;

export interface PromptRequest {
  title: string;
  placeholder?: string;
  text?: string;
  /** Whether nothing is an answer, too. */
  allowEmpty?: boolean;
  /** Offers the bases that the answer may rest on. */
  source?: MapSource;
}

/** Asks for one line of text; gives null when the user cancels, or answers nothing where something is needed. */
export type OpenPromptDialog = (request: PromptRequest) => Promise<string | null>;

/** Two questions at once are asked one after the other. */
export function createPromptDialog() {
  const [shown, setShown] = createSignal<(PromptRequest & PromptDialogProps) | null>(null);
  const inTurn = createQueue();

  const openPromptDialog: OpenPromptDialog = (request) =>
    inTurn(
      () =>
        new Promise((resolve) => {
          const onAnswer = (text: string | null) => {
            setShown(null);
            resolve(text || (request.allowEmpty ? text : null));
          };
          setShown({ ...request, onAnswer });
        }),
    );

  return {
    openPromptDialog,
    PromptDialogs: () => (
      <Show when={shown()} keyed>
        {(request) => <PromptDialog {...request} />}
      </Show>
    ),
  };
}

interface PromptDialogProps {
  onAnswer: (text: string | null) => void;
}

function PromptDialog(props: PromptRequest & PromptDialogProps) {
  let input!: HTMLInputElement;
  const [text, setText] = createSignal(props.text ?? '');
  const voice = useVoiceInput({
    readDraft: text,
    writeDraft(spoken) {
      setText(spoken);
      input.scrollLeft = input.scrollWidth;
    },
    focusInput: () => input.focus(),
  });
  const isSpoken = () => voice.recording() || voice.listening();
  const confirm = () => !isSpoken() && props.onAnswer(text().trim());
  const cancel = () => props.onAnswer(null);
  const isWritten = () => text() !== (props.text ?? '') && text().length > LONG_ANSWER_CHARS;

  return (
    <Modal
      title={props.title}
      class="prompt-dialog"
      onClose={cancel}
      isWritten={isWritten()}
      footer={
        <>
          <button type="button" class="btn btn-secondary" onClick={cancel}>
            取消
          </button>
          <button type="button" class="btn btn-primary" disabled={isSpoken()} onClick={confirm}>
            确认
          </button>
        </>
      }
    >
      <div class="prompt-line">
        <input
          ref={input}
          class="form-input"
          autofocus
          aria-label={props.title}
          placeholder={props.placeholder}
          readOnly={isSpoken()}
          value={text()}
          onInput={(event) => setText(event.currentTarget.value)}
          onKeyDown={(event) => event.key === 'Enter' && !isComposing(event) && confirm()}
        />
        <VoiceInputButton
          recording={voice.recording()}
          listening={voice.listening()}
          onToggle={voice.toggle}
        />
      </div>
      <ErrorLine text={voice.error()} />
      <Show when={props.source?.bases.length}>
        <SourceSelect source={props.source!} />
      </Show>
    </Modal>
  );
}
