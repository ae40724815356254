export const TTS_PROVIDER_IDS = ['dashscope', 'volcano', 'builtin'] as const;

export type TtsProviderId = (typeof TTS_PROVIDER_IDS)[number];

/** A voice that the user had cloned. */
export interface CustomVoice {
  speaker_id: string;
  name: string;
}

/** The speech settings as pages see them: without any secret. */
export interface TtsConfigView {
  provider: TtsProviderId | null;
  enabled: boolean;
  /** Speech is on, and its provider lacks nothing. */
  ready: boolean;
  providers: Record<TtsProviderId, TtsProviderView>;
}

export interface TtsProviderView {
  model: string;
  voice: string;
  app_id: string;
  has_api_key: boolean;
  has_token: boolean;
  custom_voices: CustomVoice[];
  /** What is still missing, in the words of the settings. */
  needs: string[];
}

/** Who speaks, with which voices and keys. */
export interface TtsSettings {
  provider: TtsProviderId | null;
  enabled: boolean;
  dashscope: { model: string; voice: string; api_key: string };
  volcano: { voice: string; app_id: string; token: string; api_key: string; custom_voices: CustomVoice[] };
  builtin: { voice: string };
}

/** A blank key or token clears the stored one; any other blank text changes nothing. */
export type TtsConfigPatch = Partial<Pick<TtsSettings, 'provider' | 'enabled'>> & {
  [Id in TtsProviderId]?: Partial<TtsSettings[Id]>;
};
