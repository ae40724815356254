/*
 * Checks that a click loads the players that sound later, and that their number stays at four.
 */
import { expect, it, vi } from 'vitest';
import { playSound, primeSoundEffects } from './sounds.ts';

// The fifth sound takes back the player of the first, which therefore stands at index 3 of the
// later calls.
it('plays at most four sounds at once, all by players that a click has loaded, as Safari wants it', () => {
  const load = vi.spyOn(HTMLMediaElement.prototype, 'load').mockReturnValue();
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  primeSoundEffects();
  for (let sound = 0; sound < 5; sound++) playSound('applause');
  const [first, ...others] = play.mock.contexts as HTMLAudioElement[];
  expect(new Set([first, ...others])).toEqual(new Set(load.mock.contexts));
  expect(others.indexOf(first!)).toBe(3);
  expect(first!.src).toMatch(/\/sounds\/applause\.wav$/);
});
