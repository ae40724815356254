import { onCleanup, onMount } from 'solid-js';

/** Calls `close` on every press outside the given parts, and on Escape, as long as the component lives. */
export function onOutsidePress(parts: () => readonly Element[], close: () => void): void {
  const checkPress = (event: Event) => {
    if (!parts().some((part) => part.contains(event.target as Node))) close();
  };
  const checkKey = ({ key }: KeyboardEvent) => {
    if (key === 'Escape') close();
  };
  // On the way down: the canvas keeps its presses to itself.
  onMount(() => {
    document.addEventListener('pointerdown', checkPress, true);
    document.addEventListener('keydown', checkKey, true);
  });
  onCleanup(() => {
    document.removeEventListener('pointerdown', checkPress, true);
    document.removeEventListener('keydown', checkKey, true);
  });
}
