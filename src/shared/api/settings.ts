import type { AiProvider, ProviderInput } from '../records/provider.ts';

export interface SettingsChannels {
  'settings:getSetting': (key: string) => unknown;
  'settings:setSetting': (key: string, value: unknown) => void;
  'settings:getProviders': () => AiProvider[];
  'settings:saveProvider': (input: ProviderInput) => AiProvider;
  'settings:deleteProvider': (id: number) => void;
}

export const settings = {
  getSetting: 'settings:getSetting',
  setSetting: 'settings:setSetting',
  getProviders: 'settings:getProviders',
  saveProvider: 'settings:saveProvider',
  deleteProvider: 'settings:deleteProvider',
} as const;
