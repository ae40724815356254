import './choices.css';
import { For } from 'solid-js';

interface ChoicesProps<T extends string> {
  /** Named for assistive technology. */
  label: string;
  options: readonly (readonly [value: T, label: string, title?: string])[];
  value: T;
  disabled?: boolean;
  onChoose: (value: T) => void;
}

/** A few options side by side, of which one holds. */
export function Choices<T extends string>(props: ChoicesProps<T>) {
  return (
    <fieldset class="choices" aria-label={props.label} disabled={props.disabled}>
      <For each={props.options}>
        {([value, label, title]) => (
          <button
            type="button"
            classList={{ active: value === props.value }}
            title={title}
            aria-pressed={value === props.value}
            onClick={() => props.onChoose(value)}
          >
            {label}
          </button>
        )}
      </For>
    </fieldset>
  );
}
