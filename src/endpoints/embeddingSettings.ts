/** Which service turns texts into vectors. Its key is stored sealed and leaves the host only towards that service. */
import { openSecret, sealPlainSecret, sealSecret } from '../base/secrets.ts';
import {
  deleteSetting,
  readSetting,
  readSettingText,
  writeSetting,
  writeSettingText,
} from '../db/settings.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { isSameService } from '../shared/sameService.ts';

export interface EmbeddingConfig {
  baseUrl: string;
  /** In the clear; may be empty, as for a local server. */
  apiKey: string;
  model: string;
}

const BASE_URL = 'embedding_base_url';
const API_KEY = 'embedding_api_key';
const MODEL = 'embedding_model';
const DEFAULT_MODEL = 'text-embedding-3-small';

export function getEmbeddingConfig(): EmbeddingConfig | null {
  const baseUrl = readSetting(BASE_URL);
  const key = readSealedKey();
  if (baseUrl === null || key === null) return null;
  const model = readSetting(MODEL) ?? DEFAULT_MODEL;
  return { baseUrl: baseUrl as string, apiKey: openSecret(key), model: model as string };
}

/** An empty key keeps the stored one, for the same service alone. */
export function saveEmbeddingConfig({ baseUrl, apiKey, model }: EmbeddingConfig): void {
  const key = apiKey.trim();
  storeTogether(() => {
    const present = readSetting(BASE_URL);
    const isSame = typeof present === 'string' && isSameService(present, baseUrl);
    writeSetting(BASE_URL, baseUrl);
    if (key !== '' || !isSame || readSettingText(API_KEY) === null) {
      writeSetting(API_KEY, sealSecret(key));
    }
    writeSetting(MODEL, model);
  });
}

/** The settings as they are stored; null for a missing one. */
export interface EmbeddingSettingTexts {
  base_url: string | null;
  api_key: string | null;
  model: string | null;
}

export function copyEmbeddingSettings(): EmbeddingSettingTexts {
  readSealedKey();
  return {
    base_url: readSettingText(BASE_URL),
    api_key: readSettingText(API_KEY),
    model: readSettingText(MODEL),
  };
}

export function restoreEmbeddingSettings({ base_url, api_key, model }: EmbeddingSettingTexts): void {
  for (const [key, text] of [
    [BASE_URL, base_url],
    [API_KEY, api_key],
    [MODEL, model],
  ] as const) {
    if (text === null) deleteSetting(key);
    else writeSettingText(key, text);
  }
}

/** Null when there is none. A key that an earlier version left in the clear is sealed on the way. */
function readSealedKey(): string | null {
  const text = readSettingText(API_KEY);
  if (text === null) return null;
  let stored: string;
  try {
    stored = JSON.parse(text);
  } catch {
    return '';
  }
  const key = sealPlainSecret(stored);
  if (key !== stored) writeSetting(API_KEY, key);
  return key;
}
