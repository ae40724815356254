/*
 * Tests how provider keys are saved, listed and handed back to a form, on a temporary database. A
 * form returns the sealed text it was given, so the cases follow that text through later saves,
 * changed addresses and deleted rows. `saveProvider` seals what it stores; cases that need a plain
 * stored key write the row with `insertProvider`.
 */
import { readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { beforeEach, describe, expect, it } from 'vitest';
import { setUserDataFolder } from '../base/paths.ts';
import { openSecret, sealSecret } from '../base/secrets.ts';
import { deleteProvider, findDefaultProvider, getProvider, insertProvider } from '../db/providers.ts';
import { reopenDatabase, useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import type { ProviderInput } from '../shared/records/provider.ts';
import { formKey, listProvidersForPages, removeProvider, saveProvider } from './providerSettings.ts';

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

it('keeps the key that another device has entered since the form was opened', () => {
  const { id, api_key: older } = saveProvider(input());
  saveProvider(input({ id, api_key: 'sk-2' }));
  // No row holds the older sealed text any more, so `formKey` falls back to the row with this id
  // and returns its present key. Saving the form's text as it came would bring back sk-1.
  saveProvider(input({ id, api_key: older }));
  expect(storedKey(id)).toBe('sk-2');
});

it('lets the newest of the other providers take over from a default one that is deleted', () => {
  const [first, second, third] = [true, false, false].map((is_default) =>
    saveProvider(input({ is_default })),
  );
  // Removing one that is not the default must leave the default alone. The last removal below must
  // also succeed with nobody left to take over.
  removeProvider(second!.id);
  expect(findDefaultProvider()!.id).toBe(first!.id);
  removeProvider(first!.id);
  expect(findDefaultProvider()!.id).toBe(third!.id);
  removeProvider(third!.id);
  expect(listProvidersForPages()).toEqual([]);
});

it('seals a key from before sealing when it is first listed', () => {
  // Inserted directly, because `saveProvider` would seal the key on the way in.
  const { id } = insertProvider(input({ api_key: 'sk-old' }));
  insertProvider(input());
  const listed = listProvidersForPages().find((provider) => provider.id === id);
  expect(listed!.api_key).not.toContain('sk-old');
  expect(getProvider(id)!.api_key).toBe(listed!.api_key);
  expect(storedKey(id)).toBe('sk-old');
  reopenDatabase();
  // The raw bytes are searched, since a changed row does not prove that the old text has left the
  // file.
  expect(readFileSync(databaseFile()).includes('sk-old')).toBe(false);
});

describe('a stored key goes only where it was entered for', () => {
  const base_url = 'https://api.one.test/v1';
  const elsewhere = 'https://api.two.test/v1';
  const refusal = '服务地址换了一家，请重新填写 API Key';

  // The cases change the host, only the scheme, and only the provider type; each counts as another
  // service.
  it.each<[string, Partial<ProviderInput>]>([
    ['another address', { base_url: elsewhere }],
    ['the same address in the clear', { base_url: 'http://api.one.test/v1' }],
    ['the own address of another type', { provider_type: 'openai' }],
  ])('not to %s', (_, changes) => {
    const stored = saveProvider(input({ base_url }));
    const rival = saveProvider(input({ base_url: elsewhere, api_key: 'sk-rival' }));
    // The rival already uses the other address, and 0 stands for a new provider. The owner is
    // looked up by the sealed key before the id, so borrowing the rival's id does not help.
    for (const id of [stored.id, rival.id, 0]) {
      const form = { ...stored, ...changes, id };
      expect(() => formKey(form)).toThrow(refusal);
      expect(() => saveProvider(form)).toThrow(refusal);
    }
    expect(getProvider(stored.id)).toEqual(stored);
    // A typed key is not sealed, so it passes without a comparison of addresses.
    expect(saveProvider({ ...stored, ...changes, api_key: 'sk-typed' })).toMatchObject(changes);
  });

  it('also when its provider is gone, and no other secret at all', () => {
    const { api_key, id } = saveProvider(input({ base_url }));
    // The form has no id, so the owner is found by the key alone, and the longer path still counts
    // as the same service.
    expect(openSecret(formKey(input({ base_url: `${base_url}/messages`, api_key })))).toBe('sk-1');
    deleteProvider(id);
    // Once the row is gone neither text has an owner; the second is properly sealed but never
    // belonged to a provider.
    for (const key of [api_key, sealSecret('the private key of the account')]) {
      expect(() => formKey(input({ base_url, api_key: key }))).toThrow(refusal);
    }
  });
});
