/** Where the gateway of the built-in AI service is. It is known only when the program was started with its address. */
import { addressSetting } from '../endpoints/addressSetting.ts';

export function builtinServiceUrl(): string {
  return addressSetting('QUORVANTILE_BUILTIN_SERVICE_URL');
}

/** The part for chats and embeddings, which speaks as OpenAI's own. */
export function builtinApiBase(): string {
  return `${builtinServiceUrl()}/v1`;
}

/** Without a gateway nothing is on the service, whatever address it has. */
export function isBuiltinApiBase(address: string): boolean {
  return builtinServiceUrl() !== '' && address === builtinApiBase();
}
