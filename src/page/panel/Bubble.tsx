import './chat.css';
import { createMemo, createSignal, type JSX, Show } from 'solid-js';
import { renderMarkdown } from '../ui/markdown/render.ts';
import { onDemand } from '../ui/onDemand.tsx';
import { formatClockTime } from '../ui/text.ts';

const LlmLogDialog = onDemand(async () => (await import('./callLog/LlmLogDialog.tsx')).LlmLogDialog);

interface BubbleProps {
  from: 'learner' | 'teacher';
  /** Who speaks, when it is neither of the two. */
  name?: string;
  /** Markdown; what the learner himself has typed stays as it is. */
  text: string;
  /** In seconds since 1970. */
  at?: number | null;
  /** The model call behind these words. */
  logId?: number | null;
  id?: string;
  class?: string;
  /** What belongs to the message, under its text. */
  children?: JSX.Element;
  /** More buttons beside the one for the call log. */
  actions?: JSX.Element;
}

/** One message of a talk: the teacher's over the whole width, the learner's at the right. */
export function Bubble(props: BubbleProps) {
  const [logShown, setLogShown] = createSignal(false);
  const isTyped = () => props.from === 'learner' && !props.name;
  const html = createMemo(() =>
    renderMarkdown(props.text, { breaks: props.from === 'learner', isTyped: isTyped(), isTalk: true }),
  );

  return (
    <article id={props.id} class={`bubble ${props.from} ${props.class ?? ''}`}>
      <Show when={props.name}>
        <strong class="bubble-name">{props.name}</strong>
      </Show>
      <div class="bubble-text markdown" classList={{ typed: isTyped() }} innerHTML={html()} />
      {props.children}
      <Show when={props.at || props.logId || props.actions}>
        <footer>
          <Show when={props.at}>{(at) => <time>{formatClockTime(at())}</time>}</Show>
          {props.actions}
          <Show when={props.logId}>
            <button
              type="button"
              title="看这一句背后那一次模型调用：当时的提示词和返回"
              onClick={() => setLogShown(true)}
            >
              模型日志
            </button>
          </Show>
        </footer>
      </Show>
      <Show when={logShown() && props.logId}>
        {(logId) => <LlmLogDialog logId={logId()} onClose={() => setLogShown(false)} />}
      </Show>
    </article>
  );
}

interface WaitingProps {
  /** "思考中..." */
  text: string;
  /** Offers "取消等待", which takes the words back. */
  onCancel?: () => void;
}

/** In the place of an answer that is on its way. */
export function WaitingBubble(props: WaitingProps) {
  return (
    <article class="bubble teacher waiting" role="status">
      <span class="spinner" />
      {props.text}
      <Show when={props.onCancel}>
        {(cancel) => (
          <button type="button" title="不等这一回合，把话放回输入框重新发送" onClick={() => cancel()()}>
            取消等待
          </button>
        )}
      </Show>
    </article>
  );
}
