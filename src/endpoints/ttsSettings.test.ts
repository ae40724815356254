import { dirname } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { setUserDataFolder } from '../base/paths.ts';
import { openSecret, sealSecret } from '../base/secrets.ts';
import { readSetting, readSettingText, writeSetting, writeSettingText } from '../db/settings.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import {
  changeTtsConfig,
  mergeTtsConfig,
  normalizeTtsConfig,
  readTtsConfig,
  setTtsProviderAndEnabled,
} from './ttsSettings.ts';

const databasePath = useTemporaryDatabase();
beforeEach(() => setUserDataFolder(dirname(databasePath())));

const DEFAULTS = normalizeTtsConfig(null);

test('another speaker changes neither voices nor keys', () => {
  const config = {
    provider: 'volcano',
    enabled: false,
    dashscope: { model: 'm', voice: 'v', api_key: '' },
    volcano: {
      voice: 'custom_1',
      app_id: 'a',
      token: sealSecret('t'),
      api_key: sealSecret('k'),
      custom_voices: [{ speaker_id: 'custom_1', name: '我' }],
    },
    builtin: { voice: 'b' },
    v1: '{}',
  };
  writeSetting('tts_config', config as never);
  setTtsProviderAndEnabled('builtin', true);
  expect(readSetting('tts_config')).toEqual({ ...config, provider: 'builtin', enabled: true });
  setTtsProviderAndEnabled(null);
  expect(readTtsConfig()).toEqual({ ...config, provider: null, enabled: true });
});

test('the flat form of earlier versions is converted and kept', () => {
  const old = { model: ' ', voice: 'Cherry', api_key: 'sealed', enabled: true };
  expect(normalizeTtsConfig(old)).toEqual({
    ...DEFAULTS,
    provider: 'dashscope',
    enabled: true,
    dashscope: { ...DEFAULTS.dashscope, voice: 'Cherry', api_key: 'sealed' },
    v1: JSON.stringify(old),
  });
  expect(normalizeTtsConfig({ ...old, enabled: 1 })).toMatchObject({ provider: null, enabled: false });
});

test('whatever makes no sense gives way to the defaults', () => {
  writeSettingText('tts_config', '{');
  expect(readTtsConfig()).toEqual(DEFAULTS);
  const voices = [
    null,
    { speaker_id: ' a ' },
    { speaker_id: 'a', name: '重复' },
    { speaker_id: '', name: '无' },
  ];
  expect(
    normalizeTtsConfig({
      provider: 'other',
      enabled: 'yes',
      dashscope: 3,
      volcano: { custom_voices: voices },
    }),
  ).toEqual({
    ...DEFAULTS,
    volcano: { ...DEFAULTS.volcano, custom_voices: [{ speaker_id: 'a', name: 'a' }] },
  });
});

test('a patch changes what it names: blank keys are cleared, other blank texts stay', () => {
  const current = normalizeTtsConfig({
    provider: 'volcano',
    volcano: { voice: 'v', app_id: 'a', token: 't', api_key: 'k', custom_voices: [{ speaker_id: 'x' }] },
  });
  const merge = (patch: unknown) => mergeTtsConfig(current, patch as object, (key) => key && `sealed ${key}`);
  expect(merge({})).toEqual(current);
  expect(merge({ provider: 'nobody', enabled: 'yes', volcano: { voice: 3, token: null } })).toEqual(current);
  expect(
    merge({
      provider: null,
      enabled: true,
      dashscope: { api_key: ' new ' },
      volcano: { voice: ' ', app_id: '', token: ' ', custom_voices: [] },
    }),
  ).toEqual({
    ...current,
    provider: null,
    enabled: true,
    dashscope: { ...current.dashscope, api_key: 'sealed new' },
    volcano: { ...current.volcano, token: '', custom_voices: [] },
  });
});

test('no key lies in the clear, neither a new one nor one of an earlier version', () => {
  writeSetting('tts_config', { model: 'm', voice: 'v', api_key: 'old-key', enabled: true } as never);
  expect(openSecret(readTtsConfig().dashscope.api_key)).toBe('old-key');
  changeTtsConfig({ volcano: { token: 'new-token' } });
  expect(openSecret(readTtsConfig().volcano.token)).toBe('new-token');
  expect(readSettingText('tts_config')).not.toMatch(/old-key|new-token/);
});
