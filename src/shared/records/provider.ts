export const PROVIDER_TYPES = [
  'openai',
  'anthropic',
  'google',
  'local',
  'deepseek',
  'qwen',
  'custom',
] as const;
export type ProviderType = (typeof PROVIDER_TYPES)[number];

export const DEFAULT_TEMPERATURE = 0.7;
export const DEFAULT_MAX_TOKENS = 40960;

export interface AiProvider {
  id: number;
  display_name: string;
  provider_type: ProviderType;
  /** The sealed key as it is stored; never the plain one. */
  api_key: string;
  base_url: string;
  model_id: string;
  temperature: number;
  max_tokens: number;
  is_default: number;
  created_at: string;
}

export interface ProviderInput {
  /** Present for an update. */
  id?: number;
  display_name: string;
  provider_type: ProviderType;
  /** A newly typed key, or the text that `settings:getProviders` gave. */
  api_key: string;
  base_url?: string;
  model_id: string;
  temperature?: number;
  max_tokens?: number;
  is_default?: boolean | number;
}

export type ProviderTestResult = { success: true; result?: string } | { success: false; error: string };
