/** Recognition has no settings of its own: it uses the keys that were entered for the narration. */
import { readTtsConfig } from '../../endpoints/ttsSettings.ts';
import { ttsCredentials } from '../tts/config.ts';
import { dashscopeAsrProvider } from './dashscope.ts';
import type { AsrCredentials, AsrProvider } from './provider.ts';
import { volcanoAsrProvider } from './volcano.ts';

export const ASR_PROVIDERS: Record<AsrCredentials['provider'], AsrProvider> = {
  dashscope: dashscopeAsrProvider,
  volcano: volcanoAsrProvider,
};

export const ASR_PROVIDER_LABELS: Record<AsrCredentials['provider'], string> = {
  dashscope: '阿里云 Qwen-ASR',
  volcano: '豆包语音',
};

/** Of the narration's provider if it has keys and can listen too, else of whichever has. */
export function resolveAsrCredentials(): AsrCredentials {
  const config = readTtsConfig();
  const usable = (['dashscope', 'volcano'] as const)
    .map((provider): AsrCredentials => {
      const { apiKey, appId, token } = ttsCredentials(provider, config);
      return { provider, apiKey, appId, token };
    })
    .filter(
      (credentials) => ASR_PROVIDERS[credentials.provider].missingCredentials(credentials).length === 0,
    );
  const chosen = usable.find(({ provider }) => provider === config.provider) ?? usable[0];
  if (chosen) return chosen;
  throw new Error('语音识别还没配好：在「语音朗读」里填上阿里云或豆包的密钥，或者直接用键盘输入。');
}
