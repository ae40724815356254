import './composer.css';
import { createEffect, type JSX, Show } from 'solid-js';
import { isWebMode } from '../../bridge/webBridge.ts';
import { askBeforeLeaving } from '../ui/askBeforeLeaving.ts';
import { isComposing } from '../ui/composing.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { CallModeButton, SendButton, sendButtonLabel, VoiceInputButton } from './ToolButtons.tsx';

/** Speaking instead of typing: what `useVoiceInput` gives. */
interface VoiceInput {
  recording: () => boolean;
  /** What was said is being recognised. */
  listening: () => boolean;
  error: () => string;
  toggle: () => void;
}

interface ComposerProps {
  text: string;
  onText: (text: string) => void;
  placeholder: string;
  /** An answer is on its way; `busyText` says so on the send button: "正在想这一句". */
  busy: boolean;
  busyText: string;
  /** Nothing can be said now. */
  disabled?: boolean;
  /** There is something to send besides the text. */
  canSendEmpty?: boolean;
  onSend: () => void;
  voice?: VoiceInput;
  /** Starts a voice call. */
  onCall?: () => void;
  /** Hands out the text box, for the focus. */
  ref?: (box: HTMLTextAreaElement) => void;
  /** Above the text box, such as a quote. */
  above?: JSX.Element;
  /** What the send button would take along, beside it. */
  note?: string;
  /** More tools, at the left of the row below it. */
  children?: JSX.Element;
}

/** Where a learner writes or speaks: three rows of text, which the Enter key sends, and the buttons under them. */
export function Composer(props: ComposerProps) {
  let box!: HTMLTextAreaElement;
  const recording = () => props.voice?.recording() ?? false;
  const listening = () => props.voice?.listening() ?? false;
  const isHeld = () => props.disabled || props.busy || recording() || listening();
  const canSend = () => !isHeld() && (props.canSendEmpty || props.text.trim() !== '');

  const placeholder = () => {
    if (recording()) return '一直听着你说，多长都行；说过的话会一句一句进框';
    return listening() ? '正在认你刚说的那一句' : props.placeholder;
  };
  // The last words spoken stay in sight.
  createEffect(() => {
    if (props.text && (recording() || listening())) box.scrollTop = box.scrollHeight;
  });
  // The desktop window takes the host with it, and with the host the answer; for a browser the host goes on.
  askBeforeLeaving(() => props.busy && !isWebMode());
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return;
    event.preventDefault();
    if (canSend()) props.onSend();
  };

  return (
    <div class="composer">
      {props.above}
      <textarea
        ref={(element) => {
          box = element;
          props.ref?.(element);
        }}
        class="form-input"
        rows={3}
        aria-label={props.placeholder}
        placeholder={placeholder()}
        // A disabled box would lose the focus with every message that is sent.
        readOnly={isHeld()}
        value={props.text}
        onInput={(event) => props.onText(event.currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      <div class="composer-tools">
        {props.children}
        <div class="composer-buttons">
          <span class="composer-note">{props.note}</span>
          <Show when={props.voice}>
            {(voice) => (
              <VoiceInputButton
                recording={recording()}
                listening={listening()}
                disabled={props.disabled || props.busy}
                onToggle={voice().toggle}
              />
            )}
          </Show>
          <Show when={props.onCall}>
            {(call) => <CallModeButton disabled={props.disabled || props.busy} onToggle={call()} />}
          </Show>
          <SendButton
            busy={props.busy}
            disabled={!canSend()}
            title={sendButtonLabel(props.busyText, props.busy, recording(), listening())}
            onSend={props.onSend}
          />
        </div>
      </div>
      <ErrorLine text={props.voice?.error()} />
    </div>
  );
}
