/** How the user likes lectures to go, for every map that is opened from now on. */
import { persisted } from '../../ui/pageSettings.ts';

export const PLAYBACK_RATES = [0.75, 1, 1.25, 1.5, 1.75, 2];

export const playbackRate = persisted(
  'playback_rate',
  1,
  (value): value is number => typeof value === 'number' && PLAYBACK_RATES.includes(value),
);
export const autoPlayWanted = persisted(
  'playback_auto_play',
  true,
  (value): value is boolean => typeof value === 'boolean',
);
