import type { TtsProviderId } from '../../shared/records/speech.ts';
import { builtinTtsProvider } from './builtin.ts';
import { dashscopeTtsProvider } from './dashscope.ts';
import type { TtsProvider } from './provider.ts';
import { volcanoTtsProvider } from './volcano.ts';

export const TTS_PROVIDERS: Record<TtsProviderId, TtsProvider> = {
  dashscope: dashscopeTtsProvider,
  volcano: volcanoTtsProvider,
  builtin: builtinTtsProvider,
};
