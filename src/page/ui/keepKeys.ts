import { onCleanup, onMount } from 'solid-js';

/**
 * Keeps the keys of a panel that lies over a map to itself, as long as the component lives. The canvas listens on the
 * window, and a focused button or row that has just gone would leave it Backspace, which deletes the selected subtree.
 */
export function keepKeys(panel: () => Element, isShown: () => boolean = () => true): void {
  /** The user's last click or focus was in the panel. */
  let isHere = false;
  const note = (event: Event) => {
    isHere = panel().contains(event.target as Node);
  };
  const keep = (event: Event) => {
    if (isHere && isShown()) event.stopPropagation();
  };
  onMount(() => {
    for (const type of ['pointerdown', 'focusin']) document.addEventListener(type, note, true);
    for (const type of ['keydown', 'keyup']) document.addEventListener(type, keep);
  });
  onCleanup(() => {
    for (const type of ['pointerdown', 'focusin']) document.removeEventListener(type, note, true);
    for (const type of ['keydown', 'keyup']) document.removeEventListener(type, keep);
  });
}
