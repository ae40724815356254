/** The round buttons beside a text box. What they start comes from the screen. */
import './toolButtons.css';
import AudioLines from 'lucide-solid/icons/audio-lines';
import LoaderCircle from 'lucide-solid/icons/loader-circle';
import Mic from 'lucide-solid/icons/mic';
import Send from 'lucide-solid/icons/send';
import Square from 'lucide-solid/icons/square';
import { type JSX, Match, Switch } from 'solid-js';

interface ToolButtonProps {
  /** For assistive technology; the tooltip says more. */
  label: string;
  title: string;
  class?: string;
  disabled?: boolean;
  onClick: () => void;
  children: JSX.Element;
}

function ToolButton(props: ToolButtonProps) {
  return (
    <button
      type="button"
      class={`rc-tool ${props.class ?? ''}`}
      title={props.title}
      aria-label={props.label}
      disabled={props.disabled}
      // The text box keeps the focus, and a phone its keyboard.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => props.onClick()}
    >
      {props.children}
    </button>
  );
}

interface SendButtonProps {
  busy: boolean;
  disabled?: boolean;
  title: string;
  onSend: () => void;
}

export function SendButton(props: SendButtonProps) {
  return (
    <ToolButton
      label="发送"
      title={props.title}
      class="rc-tool-send"
      disabled={props.busy || props.disabled}
      onClick={props.onSend}
    >
      <Switch fallback={<Send size={15} />}>
        <Match when={props.busy}>
          <LoaderCircle size={15} class="rc-spin" />
        </Match>
      </Switch>
    </ToolButton>
  );
}

/** The tooltip of the send button; the screen says what it is busy with. */
export function sendButtonLabel(
  busyText: string,
  busy: boolean,
  recording: boolean,
  listening: boolean,
): string {
  if (busy) return busyText;
  return recording || listening ? '等这句话说完、认完再发' : '发送';
}

export function CallModeButton(props: { disabled?: boolean; onToggle: () => void }) {
  return (
    <ToolButton
      label="打电话"
      title="打电话：你说完停一下，它才接话"
      disabled={props.disabled}
      onClick={props.onToggle}
    >
      <AudioLines size={16} />
    </ToolButton>
  );
}

interface VoiceInputButtonProps {
  recording: boolean;
  /** What was said is being recognised. */
  listening: boolean;
  disabled?: boolean;
  onToggle: () => void;
}

export function VoiceInputButton(props: VoiceInputButtonProps) {
  const title = () => {
    if (props.listening) return '正在认这一句';
    return props.recording ? '说完这一句，再按一次' : '说一句';
  };
  return (
    <ToolButton
      label="说一句"
      title={title()}
      class={props.recording ? 'rc-tool-on' : ''}
      disabled={props.listening || props.disabled}
      onClick={props.onToggle}
    >
      <Switch fallback={<Mic size={16} />}>
        <Match when={props.listening}>
          <LoaderCircle size={15} class="rc-spin" />
        </Match>
        <Match when={props.recording}>
          <Square size={13} fill="currentColor" />
        </Match>
      </Switch>
    </ToolButton>
  );
}
