/** The providers as the settings page lists and saves them. Their keys are sealed; a page never sees a plain one. */
import { openSecret, sealPlainSecret } from '../base/secrets.ts';
import { getAiServiceMode } from '../builtin/aiServiceMode.ts';
import { builtinProviderId, maskBuiltinProviderKey, resolveProviderApiKey } from '../builtin/providerRow.ts';
import { insertProvider, listProviders, setProviderKey, updateProvider } from '../db/providers.ts';
import type { AiProvider, ProviderInput } from '../shared/records/provider.ts';

/** The built-in service's row is listed only while that service does the work. */
export function listProvidersForPages(): AiProvider[] {
  const hidden = getAiServiceMode() === 'custom' ? builtinProviderId() : null;
  return maskBuiltinProviderKey(sealedProviders()).filter((provider) => provider.id !== hidden);
}

/** Seals the keys that earlier versions have left in the clear. */
function sealedProviders(): AiProvider[] {
  return listProviders().map((provider) => {
    const apiKey = sealPlainSecret(provider.api_key);
    if (apiKey === provider.api_key) return provider;
    setProviderKey(provider.id, apiKey);
    return { ...provider, api_key: apiKey };
  });
}

/** A form sends back the sealed text that it was given, perhaps an older one than is stored now. */
export function saveProvider(input: ProviderInput): AiProvider {
  const sentKey = input.api_key ?? '';
  const key = input.id ? resolveProviderApiKey(input.id, sentKey) : sentKey;
  const sealed = { ...input, api_key: sealPlainSecret(key) };
  return input.id ? updateProvider(input.id, sealed) : insertProvider(sealed);
}

/**
 * The plain key of a settings form. A sealed text is opened only when it is a provider's own: otherwise any device of the
 * network could have every stored secret opened and sent to an address of its choice.
 */
export function openFormKey(key: string): string {
  const isOurs = listProviders().some((provider) => provider.api_key === key);
  return isOurs ? openSecret(key) : key;
}
