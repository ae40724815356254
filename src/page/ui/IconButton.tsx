import type { JSX } from 'solid-js';
import { firstClick } from './firstClick.ts';

interface IconButtonProps {
  /** The tooltip, and the name for assistive technology. */
  label: string;
  /** A name that tells more, as of a badge. */
  name?: string;
  class?: string;
  disabled?: boolean;
  /** What it opens is shown. */
  pressed?: boolean;
  /** The second click of a double one is none: another row may have come under the pointer, or a question. */
  once?: boolean;
  onClick: () => void;
  children: JSX.Element;
}

export function IconButton(props: IconButtonProps) {
  return (
    <button
      type="button"
      class={`icon-btn ${props.class ?? ''}`}
      title={props.label}
      aria-label={props.name ?? props.label}
      aria-pressed={props.pressed}
      disabled={props.disabled}
      onClick={(event) => {
        if (props.once) firstClick(props.onClick)(event);
        else props.onClick();
      }}
    >
      {props.children}
    </button>
  );
}
