import './tabs.css';
import { For, Show } from 'solid-js';

interface Tab<T extends string> {
  id: T;
  label: string;
  title?: string;
  /** How much waits behind the tab. */
  count?: number;
}

interface TabsProps<T extends string> {
  /** Named for assistive technology. */
  label: string;
  tabs: readonly Tab<T>[];
  value: T;
  class?: string;
  onChoose: (id: T) => void;
}

/** The views of one screen, of which one is shown. They take the colour of their activity from `--accent`. */
export function Tabs<T extends string>(props: TabsProps<T>) {
  return (
    <nav class={`tabs ${props.class ?? ''}`} aria-label={props.label}>
      <For each={props.tabs}>
        {(tab) => (
          <button
            type="button"
            classList={{ on: tab.id === props.value }}
            title={tab.title}
            aria-current={tab.id === props.value ? 'true' : undefined}
            onClick={() => props.onChoose(tab.id)}
          >
            {tab.label}
            <Show when={tab.count !== undefined}> {tab.count}</Show>
          </button>
        )}
      </For>
    </nav>
  );
}
