/** Makes the built-in service the default for chats, embeddings and speech. */
import { openSecret } from '../base/secrets.ts';
import { findDefaultProvider, insertProvider, updateProvider } from '../db/providers.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { getEmbeddingConfig, saveEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { readTtsConfig, setTtsProviderAndEnabled } from '../endpoints/ttsSettings.ts';
import { log } from '../shared/log.ts';
import { loadBuiltinState, updateBuiltinAccount } from './account.ts';
import { getAiServiceMode } from './aiServiceMode.ts';
import { readCustomSnapshot, saveCustomSnapshot } from './customSetup.ts';
import { clientOf, ensureBuiltinLogin, isEmbeddingOnBuiltin } from './login.ts';
import { builtinProviderId, findBuiltinProviderRow } from './providerRow.ts';
import { builtinApiBase } from './serviceAddress.ts';

const BUILTIN_PROVIDER_NAME = 'Quorvantile 内置AI服务';

/** A model name of the gateway. */
export const DEFAULT_BUILTIN_EMBED_MODEL = 'qolt-embed';

/**
 * Signs in, asks the gateway for everything first and then writes it all in one go: the user may have chosen the own
 * providers in the meantime, and these must be left as they are.
 */
export async function installBuiltinService(): Promise<void> {
  const client = clientOf(await ensureBuiltinLogin());
  const firstAlias = async (capability: 'llm' | 'embedding', warning: string) => {
    try {
      return (await client.models(capability)).items[0]?.alias ?? '';
    } catch (error) {
      log.warn(warning, error);
      return '';
    }
  };
  const [chatModel, embeddingModel] = await Promise.all([
    firstAlias('llm', '[BuiltinAI] 取模型清单失败，沿用现有模型名:'),
    firstAlias('embedding', '[BuiltinAI] 取向量模型清单失败，沿用默认模型名:'),
  ]);
  storeTogether(() => {
    if (getAiServiceMode() !== 'builtin') return;
    if (!readCustomSnapshot()) saveCustomSnapshot();
    installProvider(chatModel);
    installEmbedding(embeddingModel);
    installSpeech();
  });
}

function installProvider(model: string): void {
  const row = findBuiltinProviderRow();
  const input = {
    temperature: row?.temperature,
    max_tokens: row?.max_tokens,
    display_name: BUILTIN_PROVIDER_NAME,
    provider_type: 'custom' as const,
    api_key: loadBuiltinState().token,
    base_url: builtinApiBase(),
    model_id: model || (row?.model_id ?? ''),
    is_default: true,
  };
  const { id } = row ? updateProvider(row.id, input) : insertProvider(input);
  updateBuiltinAccount({ provider_id: id });
}

/** Another model makes every knowledge base ask for a new index, so the present one stays unless the gateway names one. */
function installEmbedding(model: string): void {
  const present = isEmbeddingOnBuiltin() ? getEmbeddingConfig()!.model : '';
  saveEmbeddingConfig({
    baseUrl: builtinApiBase(),
    apiKey: openSecret(loadBuiltinState().token),
    model: model || present || DEFAULT_BUILTIN_EMBED_MODEL,
  });
}

/** Speech that the user has switched off stays off. */
function installSpeech(): void {
  setTtsProviderAndEnabled('builtin', isTtsOnBuiltin() ? undefined : true);
}

export function builtinNeedsSetup(): boolean {
  const id = builtinProviderId();
  return id === null || findDefaultProvider()?.id !== id || !isEmbeddingOnBuiltin() || !isTtsOnBuiltin();
}

export function isTtsOnBuiltin(): boolean {
  return readTtsConfig().provider === 'builtin';
}
