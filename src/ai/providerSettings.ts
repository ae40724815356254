/** The providers as the settings page lists and saves them. Their keys are sealed; a page never sees a plain one. */
import { isSealed, sealPlainSecret } from '../base/secrets.ts';
import { getAiServiceMode } from '../builtin/aiServiceMode.ts';
import { latestOtherProviderId } from '../builtin/customSetup.ts';
import { builtinProviderId, maskBuiltinProviderKey, resolveProviderApiKey } from '../builtin/providerRow.ts';
import {
  deleteProvider,
  findDefaultProvider,
  getProvider,
  insertProvider,
  listProviders,
  setDefaultProvider,
  setProviderKey,
  updateProvider,
} from '../db/providers.ts';
import { storeTogether } from '../db/storeTogether.ts';
import type { AiProvider, ProviderInput } from '../shared/records/provider.ts';
import { isSameService } from '../shared/sameService.ts';
import { serviceAddress } from './driver.ts';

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

export function saveProvider(input: ProviderInput): AiProvider {
  const sealed = { ...input, api_key: sealPlainSecret(formKey(input)) };
  return input.id ? updateProvider(input.id, sealed) : insertProvider(sealed);
}

/** When the default one goes, the newest of the others takes over. */
export function removeProvider(id: number): void {
  storeTogether(() => {
    deleteProvider(id);
    if (!findDefaultProvider()) setDefaultProvider(latestOtherProviderId());
  });
}

/**
 * The key that a form means: one that was typed, or the stored one, for which it sends back the sealed text that it was
 * given, perhaps an older one than is stored now. A stored key goes only where it was entered for: otherwise any device of
 * the network could have it sent to an address of its choice.
 */
export function formKey(input: ProviderInput): string {
  const { id = 0, api_key = '' } = input;
  const key = resolveProviderApiKey(id, api_key);
  if (!isSealed(key)) return key;
  const owner = listProviders().find((provider) => provider.api_key === key) ?? getProvider(id);
  if (!owner || !isSameService(serviceAddress(owner), serviceAddress(input))) {
    throw new Error('服务地址换了一家，请重新填写 API Key');
  }
  return owner.api_key;
}
