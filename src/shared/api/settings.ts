import type { AiProvider, ProviderInput } from '../records/provider.ts';

export interface SettingsChannels {
  'settings:getSetting': (key: string) => unknown;
  'settings:setSetting': (key: string, value: unknown) => void;
  'settings:getProviders': () => AiProvider[];
  'settings:saveProvider': (input: ProviderInput) => AiProvider;
  'settings:deleteProvider': (id: number) => void;
}
