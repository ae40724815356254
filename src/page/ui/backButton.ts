/**
 * The browser's back button takes back one step after the other: what was opened last closes, then the page before comes,
 * and only then the program is left. Each step has an entry of the browser's history, which knows its depth and nothing
 * else. An entry that is there already is used again: browsers pass over those that are made without a touch.
 */
import { createEffect, onCleanup } from 'solid-js';

const steps: { undo: () => void }[] = [];

const depthOf = (state: { depth?: number } | null) => state?.depth ?? 0;
/** Where the browser is in the program's entries, and how many there are. After a reload it begins beyond the first. */
let depth = depthOf(history.state);
let deepest = depth;
const began = depth;
/** Where the program itself has sent the browser. */
let target: number | null = null;

/** What closes often makes way for something else, which takes over its entry. */
const CLOSING_MS = 200;

/** Whether the program was in the middle of something when it was last closed in this tab. */
export const wasReloaded = () => began > 0;

/** To be undone by the back button, until the function that this gives is called. */
export function onBack(undo: () => void): () => void {
  const step = { undo };
  steps.push(step);
  queueMicrotask(settle);
  return () => {
    const at = steps.indexOf(step);
    if (at >= 0) steps.splice(at, 1);
    setTimeout(settle, CLOSING_MS);
  };
}

/** Lets the back button close what is open, for as long as it is. */
export function closeOnBack(close: () => unknown, isOpen: () => unknown = () => true): void {
  createEffect(() => isOpen() && onCleanup(onBack(close)));
}

/** Gives each step its entry. */
function settle(): void {
  if (target !== null || steps.length === depth) return;
  if (steps.length <= deepest) {
    target = steps.length;
    history.go(target - depth);
    return;
  }
  while (depth < steps.length) history.pushState({ depth: ++depth }, '');
  deepest = depth;
}

window.addEventListener('popstate', ({ state }) => {
  depth = depthOf(state);
  if (depth === target) target = null;
  else for (const { undo } of steps.slice(depth).reverse()) undo();
  // What stays, such as a dialog with a longer text, gets its entry back.
  queueMicrotask(settle);
});
queueMicrotask(settle);
