/** The row among the model providers that stands for the built-in service. Its key is the account's login token. */
import { openSecret } from '../base/secrets.ts';
import { getProvider, listProviders } from '../db/providers.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import { loadBuiltinState } from './account.ts';
import { isBuiltinApiBase } from './serviceAddress.ts';

/** The recorded row, else the oldest one with the service's address. */
export function findBuiltinProviderRow(): AiProvider | null {
  const { provider_id } = loadBuiltinState();
  const recorded = provider_id === null ? null : getProvider(provider_id);
  if (recorded) return recorded;
  const onService = listProviders().filter((provider) => isBuiltinApiBase(provider.base_url));
  return onService.sort((a, b) => a.id - b.id)[0] ?? null;
}

export function builtinProviderId(): number | null {
  return findBuiltinProviderRow()?.id ?? null;
}

/** Shows pages only the beginning of the token. */
export function maskBuiltinProviderKey(providers: AiProvider[]): AiProvider[] {
  const id = builtinProviderId();
  const token = openSecret(loadBuiltinState().token);
  if (id === null || token === '') return providers;
  const api_key = `${token.slice(0, 6)}****`;
  return providers.map((provider) => (provider.id === id ? { ...provider, api_key } : provider));
}

/** What to store for the key that a page sends: an empty or masked one means that the token stays. */
export function resolveProviderApiKey(providerId: number, sentKey: string): string {
  const { token } = loadBuiltinState();
  const isKept = sentKey === '' || sentKey.includes('****');
  return isKept && token !== '' && providerId === builtinProviderId() ? token : sentKey;
}
