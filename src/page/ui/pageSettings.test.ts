import { beforeEach, expect, it, vi } from 'vitest';
import { startTestHost, type TestHost } from '../../bridge/testHost.fixture.ts';
import { readSetting, writeSetting } from '../../db/settings.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { persisted } from './pageSettings.ts';

const isNumber = (value: unknown): value is number => typeof value === 'number';

let host: TestHost;
beforeEach(() => {
  host = startTestHost();
});

it('starts with the stored theme and saves each change', async () => {
  writeSetting('theme', 'dark');
  // The theme is read while the module loads, which another test may have caused.
  vi.resetModules();
  // Solid notices that it is there twice.
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  const { toggleTheme, uiStore } = await import('./pageSettings.ts');
  await eventually(() => expect(document.documentElement.dataset.theme).toBe('dark'));
  toggleTheme();
  expect([uiStore.theme, document.documentElement.dataset.theme]).toEqual(['light', 'light']);
  await eventually(() => expect(readSetting('theme')).toBe('light'));
});

it('reads a preference once and takes only values that it accepts', async () => {
  writeSetting('playback_rate', 2);
  writeSetting('font_chat_size', '2' as never);
  host.calls.length = 0;
  const rate = persisted('playback_rate', 1, isNumber);
  expect(await Promise.all([rate.load(), rate.load()])).toEqual([2, 2]);
  expect(host.calls).toEqual(['settings:getSetting']);
  expect(await persisted('font_chat_size', 1, isNumber).load()).toBe(1);
});

it('prefers what the user chose while the stored value was on its way', async () => {
  writeSetting('playback_rate', 2);
  const rate = persisted('playback_rate', 1, isNumber);
  const reading = rate.load();
  rate.save(1.5);
  expect(await reading).toBe(1.5);
  await eventually(() => expect(readSetting('playback_rate')).toBe(1.5));
});
