import { readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { setUserDataFolder } from '../base/paths.ts';
import { openSecret, sealSecret } from '../base/secrets.ts';
import { getProvider, insertProvider } from '../db/providers.ts';
import { reopenDatabase, useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import type { ProviderInput } from '../shared/records/provider.ts';
import { listProvidersForPages, openFormKey, saveProvider } from './providerSettings.ts';

const databaseFile = useTemporaryDatabase();
beforeEach(() => setUserDataFolder(dirname(databaseFile())));

const input = (fields: Partial<ProviderInput> = {}): ProviderInput => ({
  display_name: 'A',
  provider_type: 'custom',
  api_key: 'sk-1',
  model_id: 'm',
  ...fields,
});
const storedKey = (id: number) => openSecret(getProvider(id)!.api_key);

it('keeps the key of a form that was opened before another device changed it', () => {
  const { id, api_key: older } = saveProvider(input());
  saveProvider(input({ id, api_key: 'sk-2' }));
  expect(storedKey(id)).toBe('sk-2');
  saveProvider(input({ id, api_key: older }));
  expect(storedKey(id)).toBe('sk-1');
});

it('seals a key from before sealing when it is first listed', () => {
  const { id } = insertProvider(input({ api_key: 'sk-old' }));
  insertProvider(input());
  const listed = listProvidersForPages().find((provider) => provider.id === id);
  expect(listed!.api_key).not.toContain('sk-old');
  expect(getProvider(id)!.api_key).toBe(listed!.api_key);
  expect(storedKey(id)).toBe('sk-old');
  reopenDatabase();
  expect(readFileSync(databaseFile()).includes('sk-old')).toBe(false);
});

it('opens for a test only what a provider holds', () => {
  const { api_key } = saveProvider(input());
  const foreign = sealSecret('the private key of the account');
  expect([api_key, 'sk-typed', foreign].map(openFormKey)).toEqual(['sk-1', 'sk-typed', foreign]);
});
