import { expect, it } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { createMemoryHost } from '../workspace/memoryHost.fixture.ts';

// The theme is read while the module loads.
const host = createMemoryHost();
globalThis.desktopAPI = host.api;
host.settings.set('theme', 'dark');
const { persisted, toggleTheme, uiStore } = await import('./pageSettings.ts');

const isNumber = (value: unknown): value is number => typeof value === 'number';

it('starts with the stored theme and saves each change', async () => {
  await eventually(() => expect(document.documentElement.dataset.theme).toBe('dark'));
  toggleTheme();
  const seen = [uiStore.theme, document.documentElement.dataset.theme, host.settings.get('theme')];
  expect(seen).toEqual(['light', 'light', 'light']);
});

it('reads a preference once and takes only values that it accepts', async () => {
  host.settings.set('rate', 2).set('text', '2');
  host.calls.length = 0;
  const rate = persisted('rate', 1, isNumber);
  expect(await Promise.all([rate.load(), rate.load()])).toEqual([2, 2]);
  expect(host.calls).toEqual(['settings:getSetting']);
  expect(await persisted('text', 1, isNumber).load()).toBe(1);
});

it('prefers what the user chose while the stored value was on its way', async () => {
  host.settings.set('rate', 2);
  const rate = persisted('rate', 1, isNumber);
  const reading = rate.load();
  rate.save(1.5);
  expect(await reading).toBe(1.5);
  expect(host.settings.get('rate')).toBe(1.5);
});
