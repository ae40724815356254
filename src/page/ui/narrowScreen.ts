import { createSignal, onCleanup } from 'solid-js';

/** As the style sheets have it: a phone, or a window as narrow as one. */
const NARROW = '(max-width: 768px)';

export const isNarrowScreen = () => matchMedia(NARROW).matches;

export function useNarrowScreen(): () => boolean {
  const query = matchMedia(NARROW);
  const [isNarrow, setIsNarrow] = createSignal(query.matches);
  const follow = () => setIsNarrow(query.matches);
  query.addEventListener('change', follow);
  onCleanup(() => query.removeEventListener('change', follow));
  return isNarrow;
}
