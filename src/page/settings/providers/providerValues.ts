import {
  type AiProvider,
  DEFAULT_MAX_TOKENS,
  DEFAULT_TEMPERATURE,
  type ProviderInput,
  type ProviderType,
} from '../../../shared/records/provider.ts';

/** All that a new provider may have; the others are of earlier versions. */
export const PROVIDER_TYPE_LABELS: Record<Exclude<ProviderType, 'deepseek' | 'qwen'>, string> = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  google: 'Google',
  local: 'Local',
  custom: 'Custom',
};

/** What a form holds while it is filled in; an emptied number field gives NaN. */
type ProviderValues = Required<Omit<ProviderInput, 'id'>>;

export function startValues(provider?: AiProvider, isDefaultMissing = false): ProviderValues {
  return {
    display_name: provider?.display_name ?? '',
    provider_type: provider?.provider_type ?? 'openai',
    api_key: provider?.api_key ?? '',
    base_url: provider?.base_url ?? '',
    model_id: provider?.model_id ?? '',
    temperature: provider?.temperature ?? DEFAULT_TEMPERATURE,
    max_tokens: provider?.max_tokens ?? DEFAULT_MAX_TOKENS,
    is_default: isDefaultMissing || provider?.is_default === 1,
  };
}

/** For who types an address and leaves the type as it was: "OpenAI" would send his key to OpenAI. */
export function typeOfAddress(address: string): ProviderType {
  if (!/^\s*https?:\/\/./i.test(address) || address.includes('api.openai.com')) return 'openai';
  return address.includes('anthropic') ? 'anthropic' : 'custom';
}

/** The values as they are sent; without an id they make a new provider. */
export function providerInput(values: ProviderValues, id?: number): ProviderInput {
  const { temperature, max_tokens } = values;
  return {
    ...values,
    id,
    temperature: Number.isNaN(temperature) ? DEFAULT_TEMPERATURE : temperature,
    max_tokens: Number.isNaN(max_tokens) ? DEFAULT_MAX_TOKENS : max_tokens,
  };
}
