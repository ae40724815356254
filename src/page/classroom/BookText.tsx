import { For, Match, Switch } from 'solid-js';

/** As the host sets programs apart: between longer fences where they hold fences of their own. */
const PROGRAM = /^(```+)\n([\s\S]*?)\n\1$/m;

/** A text as it stands in its book, whose signs have no meaning. */
export function BookText(props: { text: string }) {
  return (
    <div class="markdown book-text">
      {/* What the pattern captures comes between the texts: a fence, then its program. */}
      <For each={props.text.split(PROGRAM)}>
        {(piece, at) => (
          <Switch>
            <Match when={at() % 3 === 0}>
              <For each={piece.trim().split(/\n{2,}/)}>{(paragraph) => <p>{paragraph}</p>}</For>
            </Match>
            <Match when={at() % 3 === 2}>
              <pre>
                <code>{piece}</code>
              </pre>
            </Match>
          </Switch>
        )}
      </For>
    </div>
  );
}
