/** Who speaks the narration, with which voice and keys. The keys are stored sealed. */
import { sealPlainSecret, sealSecret } from '../base/secrets.ts';
import { readSettingText, writeSetting } from '../db/settings.ts';
import { log } from '../shared/log.ts';
import { asText, isRecord, trimmedText } from '../shared/looseValues.ts';
import {
  type CustomVoice,
  TTS_PROVIDER_IDS,
  type TtsConfigPatch,
  type TtsProviderId,
  type TtsSettings,
} from '../shared/records/speech.ts';

export interface TtsConfig extends TtsSettings {
  /** The JSON text of the flat form of earlier versions, kept once it was converted. */
  v1?: string;
}

const CONFIG = 'tts_config';

/** Speech is off until a provider is chosen. A stored text that can't be read counts as none. */
export function readTtsConfig(): TtsConfig {
  const text = readSettingText(CONFIG);
  try {
    const stored: unknown = JSON.parse(text ?? 'null', sealKey);
    const config = normalizeTtsConfig(stored);
    const isOld = isFlatForm(section(stored)) || (text !== null && JSON.stringify(stored) !== text);
    if (isOld) writeSetting(CONFIG, config);
    return config;
  } catch (error) {
    log.warn('[TTS] 读取配置失败，使用默认值:', error);
    return normalizeTtsConfig(null);
  }
}

/** An earlier version may have left keys in the clear. */
function sealKey(name: string, value: unknown): unknown {
  const isKey = (name === 'api_key' || name === 'token') && typeof value === 'string';
  return isKey ? sealPlainSecret(value) : value;
}

export function changeTtsConfig(patch: TtsConfigPatch): void {
  writeSetting(CONFIG, mergeTtsConfig(readTtsConfig(), patch, sealSecret));
}

/** `encrypt` leaves an empty key empty. */
export function mergeTtsConfig(
  current: TtsConfig,
  patch: TtsConfigPatch,
  encrypt: (key: string) => string,
): TtsConfig {
  const { provider, enabled } = patch;
  const [dashscope, volcano, builtin] = [patch.dashscope, patch.volcano, patch.builtin].map(section);
  const newKey = (value: unknown, stored: string) =>
    typeof value === 'string' ? encrypt(value.trim()) : stored;
  return {
    ...current,
    provider: provider === null || isProviderId(provider) ? provider : current.provider,
    enabled: typeof enabled === 'boolean' ? enabled : current.enabled,
    dashscope: {
      model: trimmedText(dashscope!.model) || current.dashscope.model,
      voice: trimmedText(dashscope!.voice) || current.dashscope.voice,
      api_key: newKey(dashscope!.api_key, current.dashscope.api_key),
    },
    volcano: {
      voice: trimmedText(volcano!.voice) || current.volcano.voice,
      app_id: trimmedText(volcano!.app_id) || current.volcano.app_id,
      token: newKey(volcano!.token, current.volcano.token),
      api_key: newKey(volcano!.api_key, current.volcano.api_key),
      custom_voices:
        volcano!.custom_voices === undefined
          ? current.volcano.custom_voices
          : normalizeCustomVoices(volcano!.custom_voices),
    },
    builtin: { voice: trimmedText(builtin!.voice) || current.builtin.voice },
  };
}

/** Without `enabled`, speech stays on or off as it is. */
export function setTtsProviderAndEnabled(provider: TtsProviderId | null, enabled?: boolean): void {
  const config = readTtsConfig();
  writeSetting(CONFIG, { ...config, provider, enabled: enabled ?? config.enabled });
}

export function normalizeTtsConfig(value: unknown): TtsConfig {
  const stored = section(value);
  if (isFlatForm(stored)) return convertFlatForm(stored);
  const [dashscope, volcano, builtin] = [stored.dashscope, stored.volcano, stored.builtin].map(section);
  return {
    provider: isProviderId(stored.provider) ? stored.provider : null,
    enabled: stored.enabled === true,
    dashscope: {
      model: trimmedText(dashscope!.model) || 'qwen3-tts-flash',
      voice: trimmedText(dashscope!.voice) || 'Elias',
      api_key: asText(dashscope!.api_key),
    },
    volcano: {
      voice: trimmedText(volcano!.voice) || 'BV001_streaming',
      app_id: trimmedText(volcano!.app_id),
      token: asText(volcano!.token),
      api_key: asText(volcano!.api_key),
      custom_voices: normalizeCustomVoices(volcano!.custom_voices),
    },
    builtin: { voice: trimmedText(builtin!.voice) || 'BV001_streaming' },
    ...(typeof stored.v1 === 'string' && { v1: stored.v1 }),
  };
}

function isProviderId(value: unknown): value is TtsProviderId {
  return TTS_PROVIDER_IDS.some((id) => id === value);
}

type Section = Record<string, unknown>;

/** Before there was a choice of providers, the settings of the one there was lay side by side. */
function isFlatForm(stored: Section): boolean {
  return (
    !('provider' in stored) && ['model', 'voice', 'api_key'].some((key) => typeof stored[key] === 'string')
  );
}

function convertFlatForm(old: Section): TtsConfig {
  const provider = old.enabled === true ? 'dashscope' : null;
  return normalizeTtsConfig({ provider, enabled: old.enabled, dashscope: old, v1: JSON.stringify(old) });
}

function normalizeCustomVoices(value: unknown): CustomVoice[] {
  const voices = new Map<string, CustomVoice>();
  for (const entry of Array.isArray(value) ? value : []) {
    const speaker_id = trimmedText(section(entry).speaker_id);
    if (speaker_id === '' || voices.has(speaker_id)) continue;
    voices.set(speaker_id, { speaker_id, name: trimmedText(section(entry).name) || speaker_id });
  }
  return [...voices.values()];
}

function section(value: unknown): Section {
  return isRecord(value) ? value : {};
}
