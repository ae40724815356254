/** The model providers that the user has set up, ready to be called. */
import { openSecret } from '../base/secrets.ts';
import { isBuiltinApiBase } from '../builtin/serviceAddress.ts';
import { findDefaultProvider } from '../db/providers.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import {
  type AiProvider,
  DEFAULT_MAX_TOKENS,
  DEFAULT_TEMPERATURE,
  type ProviderInput,
  type ProviderTestResult,
} from '../shared/records/provider.ts';
import { makeBuiltinDriver } from './builtinDriver.ts';
import { type Connection, type Driver, makeDriver } from './driver.ts';
import { formKey } from './providerSettings.ts';

/** By all that a driver is made from, so that a changed key or address gets a new one. */
const drivers = new Map<string, Driver>();

export function getDriver({ provider_type, api_key, base_url, max_tokens }: Connection): Driver {
  const cacheKey = JSON.stringify([provider_type, api_key, base_url, max_tokens]);
  let driver = drivers.get(cacheKey);
  if (!driver) {
    const key = openSecret(api_key);
    if (key === api_key && key !== '') {
      log.warn('[AIService] Failed to decrypt API key, using plain text');
    }
    const make = isBuiltinApiBase(base_url) ? makeBuiltinDriver : makeDriver;
    driver = make({ provider_type, api_key: key, base_url, max_tokens });
    drivers.set(cacheKey, driver);
  }
  return driver;
}

/** The provider of every request that names none. */
export function getDefaultProvider(): AiProvider {
  const provider = findDefaultProvider();
  if (!provider) throw new Error('未配置默认 AI Provider，请先在设置中配置');
  return provider;
}

/** Tries a provider as it stands in the settings form, as the editor's tasks will call it: what works here works there. */
export async function testProvider(input: ProviderInput): Promise<ProviderTestResult> {
  const { max_tokens = DEFAULT_MAX_TOKENS, temperature = DEFAULT_TEMPERATURE, base_url = '' } = input;
  try {
    const { provider_type, model_id: model } = input;
    const api_key = openSecret(formKey(input));
    const driver = makeDriver({ provider_type, api_key, base_url, max_tokens });
    const { result, unfinished } = await driver(
      [
        { role: 'system', content: 'You are a helpful assistant.' },
        { role: 'user', content: 'Say "Hello from Quorvantile!" and nothing else.' },
      ],
      { model, model_options: { max_tokens, temperature } },
    );
    if (unfinished) throw new Error(unfinished.message);
    if (result.length === 0) throw new Error('模型的回复是空的，请检查模型 ID，或换一个模型');
    return { success: true, result: result[0]!.value as string };
  } catch (error) {
    log.error('[IPC] testProvider failed:', error);
    return { success: false, error: errorMessage(error) };
  }
}
