import type { AiProvider, ProviderInput } from '../records/provider.ts';
import type { SettingName } from '../records/settings.ts';

export interface SettingsChannels {
  'settings:getSetting': (key: SettingName) => unknown;
  'settings:setSetting': (key: SettingName, value: unknown) => void;
  'settings:getProviders': () => AiProvider[];
  'settings:saveProvider': (input: ProviderInput) => AiProvider;
  'settings:deleteProvider': (id: number) => void;
}
