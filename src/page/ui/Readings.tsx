import './readings.css';
import { For } from 'solid-js';

/** Numbers that a screen is about, each under its name. */
export function Readings(props: {
  of: (readonly [label: string, value: string | number])[];
  class?: string;
}) {
  return (
    <dl class={props.class ?? 'readings'}>
      <For each={props.of}>
        {([label, value]) => (
          <div>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        )}
      </For>
    </dl>
  );
}
