import { createSignal, onCleanup } from 'solid-js';
import { SCREENS } from './screens.ts';

export const useNarrowScreen = () => useMedia(SCREENS.narrow);
export const usePhone = () => useMedia(SCREENS.phone);
export const isPhone = () => matchMedia(SCREENS.phone).matches;

function useMedia(condition: string): () => boolean {
  const query = matchMedia(condition);
  const [matches, setMatches] = createSignal(query.matches);
  const follow = () => setMatches(query.matches);
  query.addEventListener('change', follow);
  onCleanup(() => query.removeEventListener('change', follow));
  return matches;
}
