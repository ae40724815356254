import { expect, test } from 'vitest';
import { deleteSetting, peekSetting, readSetting, writeSetting } from './settings.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

useTemporaryDatabase();

test('a setting comes back as it was written, and null stands for a missing one', () => {
  for (const value of [false, 0, '', null, { ids: [1], activeId: null }]) {
    writeSetting('agent_prefs', value as never);
    expect(readSetting('agent_prefs')).toEqual(value);
    expect(peekSetting('agent_prefs')).toEqual(value);
  }
  expect(() => writeSetting('agent_prefs', undefined as never)).toThrow('agent_prefs');
  expect(readSetting('agent_prefs')).toEqual({ ids: [1], activeId: null });
  deleteSetting('agent_prefs');
  expect([readSetting('agent_prefs'), peekSetting('agent_prefs')]).toEqual([null, null]);
});
