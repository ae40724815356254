import { expect, test } from 'vitest';
import { readSetting, writeSetting, writeSettingText } from '../db/settings.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { normalizeTtsConfig, readTtsConfig, setTtsProviderAndEnabled } from './ttsSettings.ts';

useTemporaryDatabase();

const DEFAULTS = normalizeTtsConfig(null);

test('another speaker changes neither voices nor keys', () => {
  const config = {
    provider: 'volcano',
    enabled: false,
    dashscope: { model: 'm', voice: 'v', api_key: ' sealed ' },
    volcano: {
      voice: 'custom_1',
      app_id: 'a',
      token: 't',
      api_key: 'k',
      custom_voices: [{ speaker_id: 'custom_1', name: '我' }],
    },
    builtin: { voice: 'b' },
    v1: '{}',
  };
  writeSetting('tts_config', config);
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
