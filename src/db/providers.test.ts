import { expect, test } from 'vitest';
import type { ProviderInput } from '../shared/records/provider.ts';
import {
  deleteProvider,
  findDefaultProvider,
  getProvider,
  insertProvider,
  listProviders,
  setProviderKey,
  updateProvider,
} from './providers.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

useTemporaryDatabase();

const provider = (display_name: string, more: Partial<ProviderInput> = {}): ProviderInput => ({
  display_name,
  provider_type: 'custom',
  api_key: 'sealed',
  model_id: 'm',
  ...more,
});

test('a provider saved as the default is the only one; any other save moves no flag', () => {
  const a = insertProvider(provider('甲', { is_default: true }));
  const b = insertProvider(provider('乙', { is_default: 1 }));
  expect(findDefaultProvider()).toEqual(b);
  updateProvider(a.id, provider('甲改'));
  expect(findDefaultProvider()).toEqual(b);
  updateProvider(a.id, provider('甲', { is_default: true }));
  expect(listProviders().map(({ display_name, is_default }) => [display_name, is_default])).toEqual([
    ['乙', 0],
    ['甲', 1],
  ]);
  deleteProvider(a.id);
  expect(findDefaultProvider()).toBeNull();
});

test('fields left out get their defaults, and the key is stored as given', () => {
  const { id } = insertProvider(provider('甲'));
  setProviderKey(id, 'sealed again');
  expect(getProvider(id)).toEqual({
    ...provider('甲'),
    id,
    api_key: 'sealed again',
    base_url: '',
    temperature: 0.7,
    max_tokens: 40960,
    is_default: 0,
    created_at: expect.stringMatching(/\.000Z$/),
  });
});

test('a failed save keeps the default', () => {
  const a = insertProvider(provider('甲', { is_default: true }));
  expect(() => updateProvider(99, provider('乙', { is_default: true }))).toThrow('99');
  expect(findDefaultProvider()).toEqual(a);
});
