/** The speech settings as those who speak and those who look at them need them. */
import { openSecret } from '../../base/secrets.ts';
import { changeTtsConfig, readTtsConfig, type TtsConfig } from '../../endpoints/ttsSettings.ts';
import type {
  TtsConfigPatch,
  TtsConfigView,
  TtsProviderId,
  TtsProviderView,
} from '../../shared/records/speech.ts';
import type { TtsCredentials, TtsProvider } from './provider.ts';
import { TTS_PROVIDERS } from './providers.ts';

const UNUSED = { model: '', app_id: '', api_key: '', token: '' };

export function ttsCredentials(id: TtsProviderId, config: TtsConfig): TtsCredentials {
  const { model, voice, app_id, api_key, token } = { ...UNUSED, ...config[id] };
  return { model, voice, apiKey: openSecret(api_key), appId: app_id, token: openSecret(token) };
}

export function ttsConfigView(): TtsConfigView {
  const config = readTtsConfig();
  const { provider, enabled } = config;
  const providers = {
    dashscope: providerView('dashscope', config),
    volcano: providerView('volcano', config),
    builtin: providerView('builtin', config),
  };
  const ready = provider !== null && enabled && providers[provider].needs.length === 0;
  return { provider, enabled, ready, providers };
}

function providerView(id: TtsProviderId, config: TtsConfig): TtsProviderView {
  const credentials = ttsCredentials(id, config);
  return {
    model: credentials.model,
    voice: credentials.voice,
    app_id: credentials.appId,
    has_api_key: credentials.apiKey !== '',
    has_token: credentials.token !== '',
    custom_voices: id === 'volcano' ? config.volcano.custom_voices : [],
    needs: TTS_PROVIDERS[id].missingCredentials(credentials),
  };
}

export function saveTtsConfig(patch: TtsConfigPatch): TtsConfigView {
  changeTtsConfig(patch);
  return ttsConfigView();
}

export interface Speaker {
  provider: TtsProvider;
  credentials: TtsCredentials;
}

/** Speech that is switched off still speaks when it is asked to, as for a preview. */
export function resolveTtsProvider(config: TtsConfig): Speaker {
  if (config.provider === null) throw new Error('还没选语音供应商，在「语音朗读」里点一家');
  const provider = TTS_PROVIDERS[config.provider];
  const credentials = ttsCredentials(config.provider, config);
  const missing = provider.missingCredentials(credentials);
  if (missing.length === 0) return { provider, credentials };
  throw new Error(
    provider.id === 'builtin'
      ? '语音还没配好：内置AI服务还没连上，过几秒会自己再试。'
      : `语音还没配好，缺少 ${missing.join('、')}`,
  );
}

export function withVoiceOverride(config: TtsConfig, voice: string | null): TtsConfig {
  const { provider } = config;
  if (!voice || provider === null) return config;
  return { ...config, [provider]: { ...config[provider], voice } };
}
