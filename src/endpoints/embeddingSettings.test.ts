import { dirname } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { setUserDataFolder } from '../base/paths.ts';
import { deleteSetting, readSettingText, writeSetting, writeSettingText } from '../db/settings.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import {
  copyEmbeddingSettings,
  getEmbeddingConfig,
  restoreEmbeddingSettings,
  saveEmbeddingConfig,
} from './embeddingSettings.ts';

const databasePath = useTemporaryDatabase();
beforeEach(() => setUserDataFolder(dirname(databasePath())));

const config = { baseUrl: 'http://localhost:1234/v1/', apiKey: 'key', model: 'm' };

test('an empty key keeps the stored one, and may be the first', () => {
  expect(getEmbeddingConfig()).toBeNull();
  saveEmbeddingConfig({ ...config, apiKey: ' ' });
  expect(getEmbeddingConfig()).toEqual({ ...config, apiKey: '' });
  saveEmbeddingConfig({ ...config, apiKey: ' key ' });
  saveEmbeddingConfig({ ...config, apiKey: '', model: 'n' });
  expect(getEmbeddingConfig()).toEqual({ ...config, model: 'n' });
  deleteSetting('embedding_model');
  expect(getEmbeddingConfig()).toEqual({ ...config, model: 'text-embedding-3-small' });
});

test('a key never reaches another company than the one that it was entered for', () => {
  saveEmbeddingConfig(config);
  saveEmbeddingConfig({ ...config, baseUrl: 'http://LOCALHOST:1234/v2', apiKey: '' });
  expect(getEmbeddingConfig()).toMatchObject({ apiKey: 'key' });
  saveEmbeddingConfig({ ...config, baseUrl: 'https://api.elsewhere.test/v1', apiKey: '' });
  expect(getEmbeddingConfig()).toMatchObject({ apiKey: '' });
});

test('a key is never kept in the clear, nor in a copy of the settings', () => {
  writeSetting('embedding_base_url', config.baseUrl);
  writeSetting('embedding_api_key', 'plain');
  const copy = copyEmbeddingSettings();
  expect(copy).toEqual({
    base_url: JSON.stringify(config.baseUrl),
    api_key: readSettingText('embedding_api_key'),
    model: null,
  });
  expect(copy.api_key).not.toContain('plain');

  saveEmbeddingConfig(config);
  restoreEmbeddingSettings(copy);
  expect(getEmbeddingConfig()).toMatchObject({ apiKey: 'plain', model: 'text-embedding-3-small' });
  restoreEmbeddingSettings({ base_url: null, api_key: null, model: null });
  expect(getEmbeddingConfig()).toBeNull();
  writeSettingText('embedding_api_key', 'no JSON');
  writeSetting('embedding_base_url', config.baseUrl);
  expect(getEmbeddingConfig()).toMatchObject({ apiKey: '' });
});
