import { createSignal, onCleanup } from 'solid-js';

/** As the style sheets have it: a phone, or a window as narrow as one. */
const NARROW = '(max-width: 768px)';
/** On its side, a phone is as wide as a tablet. */
const PHONE = `${NARROW}, (max-height: 500px)`;

/** What stands side by side elsewhere stands one below the other. */
export const useNarrowScreen = () => useMedia(NARROW);

/** There is room for one thing at a time. */
export const usePhone = () => useMedia(PHONE);
export const isPhone = () => matchMedia(PHONE).matches;

function useMedia(condition: string): () => boolean {
  const query = matchMedia(condition);
  const [matches, setMatches] = createSignal(query.matches);
  const follow = () => setMatches(query.matches);
  query.addEventListener('change', follow);
  onCleanup(() => query.removeEventListener('change', follow));
  return matches;
}
