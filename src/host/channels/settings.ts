import { listProvidersForPages, removeProvider, saveProvider } from '../../ai/providerSettings.ts';
import { holdsSealed } from '../../base/secrets.ts';
import { readSetting, readSettingText, writeSetting } from '../../db/settings.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { SettingName, Settings } from '../../shared/records/settings.ts';

/**
 * Settings that no screen reads here, while any device of the network could: those that are to hold a secret, also before
 * they do, and where one is sent. Once one holds a secret it is closed by itself.
 */
const CLOSED_SETTINGS = new Set<SettingName>([
  'builtin_ai_service',
  'builtin_ai_service_old',
  'builtin_ai_custom_snapshot',
  'tts_config',
  'embedding_api_key',
  'embedding_base_url',
]);

export const settingsHandlers: ChannelGroup<'settings'> = {
  'settings:getSetting': (key) => readSetting(openKey(key)),
  'settings:setSetting': (key, value) => writeSetting(openKey(key), value as Settings[SettingName]),
  'settings:getProviders': listProvidersForPages,
  'settings:saveProvider': saveProvider,
  'settings:deleteProvider': removeProvider,
};

function openKey(key: SettingName): SettingName {
  if (typeof key !== 'string') throw new Error('A setting is named by a text');
  if (CLOSED_SETTINGS.has(key) || holdsSealed(readSettingText(key) ?? ''))
    throw new Error(`The setting ${key} is not open to pages`);
  return key;
}
