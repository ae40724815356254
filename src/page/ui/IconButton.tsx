import type { JSX } from 'solid-js';

interface IconButtonProps {
  /** The tooltip, and the name for assistive technology. */
  label: string;
  /** A name that tells more, as of a badge. */
  name?: string;
  class?: string;
  disabled?: boolean;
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
      disabled={props.disabled}
      onClick={() => props.onClick()}
    >
      {props.children}
    </button>
  );
}
