import { createSignal, For, type JSX, onCleanup, onMount, Show } from 'solid-js';

/** Rows drawn at first, and more of them each time their end comes near. */
const PIECE = 60;

interface LongListProps<Row> {
  each: readonly Row[];
  /** The selector of what scrolls around it. */
  within: string;
  children: (row: Row) => JSX.Element;
}

/** The rows as far as somebody has looked: 2000 would take the page a second. */
export function LongList<Row>(props: LongListProps<Row>) {
  const [count, setCount] = createSignal(PIECE);
  return (
    <>
      <For each={props.each.slice(0, count())}>{props.children}</For>
      <Show when={count() < props.each.length && count()} keyed>
        <RowsEnd within={props.within} onNear={() => setCount(count() + PIECE)} />
      </Show>
    </>
  );
}

/** Made anew behind each piece, so that it tells again when it is still in sight. */
function RowsEnd(props: { within: string; onNear: () => void }) {
  let end!: HTMLDivElement;
  onMount(() => {
    // After a fast scroll it hears at once that the end was far, and that it is near.
    const observer = new IntersectionObserver((told) => told.at(-1)!.isIntersecting && props.onNear(), {
      root: end.closest(props.within),
      rootMargin: '1500px',
    });
    observer.observe(end);
    onCleanup(() => observer.disconnect());
  });
  return <div ref={end} />;
}
