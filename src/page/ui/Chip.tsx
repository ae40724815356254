import './chip.css';
import X from 'lucide-solid/icons/x';
import { type JSX, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { IconButton } from './IconButton.tsx';

interface ChipProps {
  title?: string;
  /** More classes, which set its colour. */
  class?: string;
  /** Makes the chip a button. */
  onClick?: () => void;
  /** Adds a cross, whose tooltip is `removeLabel`. */
  onRemove?: () => void;
  removeLabel?: string;
  children: JSX.Element;
}

/** A short fact among others: a material that goes along, a count, where a card comes from. */
export function Chip(props: ChipProps) {
  return (
    <span class={`chip ${props.class ?? ''}`}>
      <Dynamic
        component={props.onClick ? 'button' : 'span'}
        type={props.onClick ? 'button' : undefined}
        class="chip-text"
        title={props.title}
        onClick={props.onClick}
      >
        {props.children}
      </Dynamic>
      <Show when={props.onRemove}>
        {(remove) => (
          <IconButton label={props.removeLabel ?? '移除'} onClick={remove()}>
            <X size={12} />
          </IconButton>
        )}
      </Show>
    </span>
  );
}
