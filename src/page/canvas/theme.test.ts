/*
 * Checks how stored theme settings are normalised and how title levels are clamped.
 */
import { expect, it } from 'vitest';
import { LIGHT_THEME, normalizeThemeName, titleInkForLevel } from './theme.ts';

it.each([
  ['dark', 'dark'],
  ['Dark', 'light'],
  [undefined, 'light'],
])('the setting %j gives the %s palette', (setting, name) => expect(normalizeThemeName(setting)).toBe(name));

// Level 5 ends at index 2, the last of three inks.
it.each([
  [-1, 0],
  [1, 1],
  [5, 2],
])('a title of level %d has ink %d', (level, ink) => {
  expect(titleInkForLevel(LIGHT_THEME, level)).toBe(LIGHT_THEME.titleInkLevels[ink]);
});
