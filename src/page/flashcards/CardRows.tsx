import { createSignal, For, onCleanup, onMount, Show } from 'solid-js';
import { CardRow } from './CardRow.tsx';
import type { ManagedCards } from './managedCards.ts';

/** Rows drawn at first, and more of them each time their end comes near. */
const PIECE = 60;

/** The listed cards, as far as the learner has looked: 2000 rows would take the page a second. */
export function CardRows(props: { of: ManagedCards }) {
  const { byId, filter, listed } = props.of;
  return (
    <div class="card-rows sheet">
      {/* Another filter begins at the top again. */}
      <Show when={filter()} keyed>
        {(_) => {
          const [count, setCount] = createSignal(PIECE);
          return (
            <>
              <For each={listed().slice(0, count())}>
                {(id) => (
                  <Show when={byId().get(id)}>
                    {(card) => (
                      <CardRow
                        card={card()}
                        selected={props.of.isSelected(id)}
                        expanded={props.of.isExpanded(id)}
                        onSelect={() => props.of.toggle(id)}
                        onExpand={() => props.of.toggleExpanded(id)}
                        onCollect={() => props.of.toggleCollected(card())}
                        onImportance={(level) => props.of.setImportance(card(), level)}
                      />
                    )}
                  </Show>
                )}
              </For>
              <Show when={count() < listed().length && count()} keyed>
                <RowsEnd onNear={() => setCount(count() + PIECE)} />
              </Show>
            </>
          );
        }}
      </Show>
    </div>
  );
}

/** Made anew behind each piece, so that it tells again when it is still in sight. */
function RowsEnd(props: { onNear: () => void }) {
  let end!: HTMLDivElement;
  onMount(() => {
    const observer = new IntersectionObserver(([entry]) => entry!.isIntersecting && props.onNear(), {
      root: end.closest('.page'),
      rootMargin: '1500px',
    });
    observer.observe(end);
    onCleanup(() => observer.disconnect());
  });
  return <div ref={end} />;
}
