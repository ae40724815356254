import { onCleanup, onMount } from 'solid-js';
import { isComposing } from './composing.ts';

/** The open dialogs, topmost last. */
const open: symbol[] = [];

/**
 * Makes a dialog's panel the only part of the page that takes clicks and keys, as long as its component lives. The canvas
 * listens on the window, and Backspace on a dialog's button would otherwise delete the selected subtree.
 */
export function holdFocus(panel: () => HTMLElement, onKeyDown?: (event: KeyboardEvent) => void): void {
  const id = Symbol('dialog');
  const returnFocusTo = document.activeElement as HTMLElement | null;
  const root = document.getElementById('root');

  const onKey = (event: KeyboardEvent) => {
    if (open.at(-1) !== id) return;
    event.stopPropagation();
    if (event.type === 'keydown' && !isComposing(event)) onKeyDown?.(event);
  };

  onMount(() => {
    open.push(id);
    root?.setAttribute('inert', '');
    document.addEventListener('keydown', onKey);
    document.addEventListener('keyup', onKey);
    const first = panel().querySelector<HTMLElement>('[autofocus]') ?? panel();
    first.focus();
    if (first instanceof HTMLInputElement) first.select();
  });

  onCleanup(() => {
    open.splice(open.indexOf(id), 1);
    if (open.length === 0) root?.removeAttribute('inert');
    document.removeEventListener('keydown', onKey);
    document.removeEventListener('keyup', onKey);
    if (returnFocusTo?.isConnected) returnFocusTo.focus();
  });
}
