import { Show } from 'solid-js';
import { LongList } from '../ui/LongList.tsx';
import { CardRow } from './CardRow.tsx';
import type { ManagedCards } from './managedCards.ts';

export function CardRows(props: { of: ManagedCards }) {
  const { byId, filter, listed } = props.of;
  return (
    <div class="card-rows sheet">
      {/* Another filter begins at the top again. */}
      <Show when={filter()} keyed>
        {(_) => (
          <LongList each={listed()} within=".page">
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
          </LongList>
        )}
      </Show>
    </div>
  );
}
