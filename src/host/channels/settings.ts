import { listProvidersForPages, removeProvider, saveProvider } from '../../ai/providerSettings.ts';
import { holdsSealed } from '../../base/secrets.ts';
import { readSetting, readSettingText, writeSetting } from '../../db/settings.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { ClosedSettings, SettingName, Settings } from '../../shared/records/settings.ts';

/** Also before they hold a secret. Any other setting is closed as soon as it holds one. */
const CLOSED_SETTINGS: { [Name in keyof ClosedSettings]: true } = {
  embedding_base_url: true,
  embedding_api_key: true,
  embedding_model: true,
  tts_config: true,
  builtin_ai_service: true,
  builtin_ai_service_old: true,
  builtin_ai_custom_snapshot: true,
};

export const settingsHandlers: ChannelGroup<'settings'> = {
  'settings:getSetting': (key) => readSetting(openKey(key)),
  'settings:setSetting': (key, value) => writeSetting(openKey(key), value as Settings[SettingName]),
  'settings:getProviders': listProvidersForPages,
  'settings:saveProvider': saveProvider,
  'settings:deleteProvider': removeProvider,
};

function openKey(key: SettingName): SettingName {
  if (typeof key !== 'string') throw new Error('A setting is named by a text');
  if (Object.hasOwn(CLOSED_SETTINGS, key) || holdsSealed(readSettingText(key) ?? ''))
    throw new Error(`The setting ${key} is not open to pages`);
  return key;
}
