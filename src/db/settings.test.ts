import { expect, test } from 'vitest';
import { deleteSetting, peekSetting, readSetting, writeSetting } from './settings.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

useTemporaryDatabase();

test('a setting comes back as it was written, and null stands for a missing one', () => {
  for (const value of [false, 0, '', null, { ids: [1], activeId: null }]) {
    writeSetting('key', value);
    expect(readSetting('key')).toEqual(value);
    expect(peekSetting('key')).toEqual(value);
  }
  expect(() => writeSetting('key', undefined)).toThrow('key');
  expect(readSetting('key')).toEqual({ ids: [1], activeId: null });
  deleteSetting('key');
  expect([readSetting('key'), peekSetting('key')]).toEqual([null, null]);
});
