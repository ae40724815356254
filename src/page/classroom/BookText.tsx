import { For } from 'solid-js';

/** As the host sets programs apart. */
const PROGRAM = /^```+\n([\s\S]*?)\n```+$/m;

/** A text as it stands in its book, whose signs have no meaning. */
export function BookText(props: { text: string }) {
  return (
    <div class="markdown book-text">
      {/* What the pattern captures comes between the texts. */}
      <For each={props.text.split(PROGRAM)}>
        {(piece, at) =>
          at() % 2 === 0 ? (
            <For each={piece.trim().split(/\n{2,}/)}>{(paragraph) => <p>{paragraph}</p>}</For>
          ) : (
            <pre>
              <code>{piece}</code>
            </pre>
          )
        }
      </For>
    </div>
  );
}
