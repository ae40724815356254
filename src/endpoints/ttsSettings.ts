/** Who speaks the narration, with which voice and keys. The keys are stored sealed. */
import { readSettingText, writeSetting } from '../db/settings.ts';
import { asText, isRecord, trimmedText } from '../shared/looseValues.ts';
import { type CustomVoice, TTS_PROVIDER_IDS, type TtsProviderId } from '../shared/records/speech.ts';

export interface TtsConfig {
  provider: TtsProviderId | null;
  enabled: boolean;
  dashscope: { model: string; voice: string; api_key: string };
  volcano: { voice: string; app_id: string; token: string; api_key: string; custom_voices: CustomVoice[] };
  builtin: { voice: string };
  /** The JSON text of the flat form of earlier versions, kept once it was converted. */
  v1?: string;
}

const CONFIG = 'tts_config';

/** Speech is off until a provider is chosen. A stored text that can't be read counts as none. */
export function readTtsConfig(): TtsConfig {
  try {
    return normalizeTtsConfig(JSON.parse(readSettingText(CONFIG) ?? 'null'));
  } catch {
    return normalizeTtsConfig(null);
  }
}

/** Without `enabled`, speech stays on or off as it is. */
export function setTtsProviderAndEnabled(provider: TtsProviderId | null, enabled?: boolean): void {
  const config = readTtsConfig();
  writeSetting(CONFIG, { ...config, provider, enabled: enabled ?? config.enabled });
}

export function normalizeTtsConfig(value: unknown): TtsConfig {
  const stored = section(value);
  if (isFlatForm(stored)) return convertFlatForm(stored);
  const [dashscope, volcano, builtin] = TTS_PROVIDER_IDS.map((id) => section(stored[id]));
  return {
    provider: TTS_PROVIDER_IDS.find((id) => id === stored.provider) ?? null,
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
