import { Show } from 'solid-js';

/** What went wrong, in one sentence; nothing when all went well. */
export function ErrorLine(props: { text?: string | null }) {
  return (
    <Show when={props.text}>
      <p class="error-line" role="alert">
        {props.text}
      </p>
    </Show>
  );
}
