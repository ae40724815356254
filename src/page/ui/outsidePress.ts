import { onCleanup, onMount } from 'solid-js';

/** Calls `close` on every press outside the given parts, as long as the component lives. */
export function onOutsidePress(parts: () => readonly Element[], close: () => void): void {
  const check = (event: Event) => {
    if (!parts().some((part) => part.contains(event.target as Node))) close();
  };
  // On the way down: the canvas keeps its presses to itself.
  onMount(() => document.addEventListener('pointerdown', check, true));
  onCleanup(() => document.removeEventListener('pointerdown', check, true));
}
