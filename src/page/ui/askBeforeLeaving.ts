import { onCleanup } from 'solid-js';

/** While this holds, the browser asks before the page is closed or left, as long as the component lives. */
export function askBeforeLeaving(isUnfinished: () => boolean): void {
  const ask = (event: BeforeUnloadEvent) => {
    if (isUnfinished()) event.preventDefault();
  };
  window.addEventListener('beforeunload', ask);
  onCleanup(() => window.removeEventListener('beforeunload', ask));
}
