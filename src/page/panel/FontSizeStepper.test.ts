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
  const key = `font_${value}_size` as const;
  stored.set(key, value);
  const setting = useFontSizeSetting(key);
  await new Promise((resolve) => setTimeout(resolve));
  expect(setting.size()).toBe(size);
});

it('steps the font size within its bounds, in every panel that shows it', () => {
  const [here, there] = [useFontSizeSetting('font_chat_size'), useFontSizeSetting('font_chat_size')];
  here.step(20);
  expect([there.size(), stored.get('font_chat_size')]).toEqual([22, 22]);
  stored.delete('font_chat_size');
  there.step(1);
  expect(stored.has('font_chat_size')).toBe(false);
});
