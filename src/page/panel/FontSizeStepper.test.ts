import { expect, it } from 'vitest';
import { createDesktopApi } from '../../shared/api/desktopApi.ts';
import { useFontSizeSetting } from './FontSizeStepper.tsx';

const stored = new Map<unknown, unknown>();
globalThis.desktopAPI = createDesktopApi({
  async invoke(channel, [key, value]) {
    return channel === 'settings:getSetting' ? stored.get(key) : stored.set(key, value);
  },
  subscribe: () => () => {},
  send() {},
});

it.each([
  [16, 16],
  [30, 13],
  ['14', 13],
])('takes a stored font size of %j as %d', async (value, size) => {
  const key = `font of ${value}`;
  stored.set(key, value);
  const setting = useFontSizeSetting(key);
  await new Promise((resolve) => setTimeout(resolve));
  expect(setting.size()).toBe(size);
});

it('steps the font size within its bounds, in every panel that shows it', () => {
  const [here, there] = [useFontSizeSetting('font'), useFontSizeSetting('font')];
  here.step(20);
  expect([there.size(), stored.get('font')]).toEqual([22, 22]);
  stored.delete('font');
  there.step(1);
  expect(stored.has('font')).toBe(false);
});
