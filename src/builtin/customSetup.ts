/** The user's own setup, kept while the built-in service does the work. */
import { getProvider, listProviders, setDefaultProvider } from '../db/providers.ts';
import { readSetting, writeSetting } from '../db/settings.ts';
import {
  copyEmbeddingSettings,
  type EmbeddingSettingTexts,
  restoreEmbeddingSettings,
} from '../endpoints/embeddingSettings.ts';
import { readTtsConfig, setTtsProviderAndEnabled } from '../endpoints/ttsSettings.ts';
import type { TtsProviderId } from '../shared/records/speech.ts';
import { builtinProviderId } from './providerRow.ts';

interface CustomSnapshot {
  llm_provider_id: number | null;
  tts_provider: TtsProviderId | null;
  tts_enabled: boolean;
  embedding: EmbeddingSettingTexts;
}

const SNAPSHOT = 'builtin_ai_custom_snapshot';

export function readCustomSnapshot(): CustomSnapshot | null {
  try {
    return readSetting(SNAPSHOT) as CustomSnapshot | null;
  } catch {
    return null;
  }
}

export function saveCustomSnapshot(): void {
  const { provider, enabled } = readTtsConfig();
  const snapshot: CustomSnapshot = {
    llm_provider_id: otherDefaultProviderId(),
    tts_provider: provider,
    tts_enabled: enabled,
    embedding: copyEmbeddingSettings(),
  };
  writeSetting(SNAPSHOT, snapshot);
}

/** Changes nothing when the service was never set up. */
export function restoreCustomSnapshot(): void {
  const snapshot = readCustomSnapshot();
  if (!snapshot) return;
  const { llm_provider_id: id, tts_provider, tts_enabled, embedding } = snapshot;
  const isUsable = id !== null && id !== builtinProviderId() && getProvider(id) !== null;
  setDefaultProvider(isUsable ? id : latestOtherProviderId());
  setTtsProviderAndEnabled(tts_provider, tts_enabled);
  restoreEmbeddingSettings(embedding);
}

/** Null when the built-in service's is the only one. */
export function latestOtherProviderId(): number | null {
  return otherProviders().at(-1)?.id ?? null;
}

function otherDefaultProviderId(): number | null {
  return otherProviders().find((provider) => provider.is_default === 1)?.id ?? null;
}

/** Oldest first. */
function otherProviders() {
  const builtinId = builtinProviderId();
  return listProviders()
    .filter((provider) => provider.id !== builtinId)
    .sort((a, b) => a.id - b.id);
}
