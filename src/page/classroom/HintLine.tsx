import { Show } from 'solid-js';

/** One sentence on what has just happened. */
export function HintLine(props: { text: string; onClose: () => void }) {
  return (
    <Show when={props.text}>
      <p class="class-hint" role="status">
        {props.text}
        <button type="button" class="btn btn-ghost btn-small" onClick={() => props.onClose()}>
          知道了
        </button>
      </p>
    </Show>
  );
}
