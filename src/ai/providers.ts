/** Turns a provider's record into a driver: chat messages in, one complete reply out. */

import { openSecret } from '../base/secrets.ts';
import { findDefaultProvider } from '../db/providers.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { TokenUsage } from '../shared/records/llmLog.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import {
  type AiProvider,
  DEFAULT_MAX_TOKENS,
  type ProviderInput,
  type ProviderTestResult,
} from '../shared/records/provider.ts';
import { openFormKey } from './providerSettings.ts';
import { type JsonSchema, type ReadReply, readStructuredReply, schemaText } from './structuredReply.ts';
import { anthropicWire, openAiWire, type Wire } from './wire.ts';

export interface CallOptions {
  model: string;
  /** Sent by the editor's tasks only; other calls leave both to the service. */
  model_options?: { max_tokens: number; temperature: number };
  /** The reply must be one JSON object of this form. */
  result_schema?: JsonSchema;
}

/** An `error` says only that the reply doesn't fit the schema; a refused call or an outage throws. */
export interface Completion extends ReadReply {
  token_usage: TokenUsage;
}

type Driver = (messages: ChatMessage[], options: CallOptions) => Promise<Completion>;

type Connection = Pick<AiProvider, 'provider_type' | 'api_key' | 'base_url' | 'max_tokens'>;

/** By all that a driver is made from, so that a changed key or address gets a new one. */
const drivers = new Map<string, Driver>();

export function getDriver({ provider_type, api_key, base_url, max_tokens }: Connection): Driver {
  const cacheKey = JSON.stringify([provider_type, api_key, base_url, max_tokens]);
  let driver = drivers.get(cacheKey);
  if (!driver) {
    const key = openSecret(api_key);
    if (key === api_key && key !== '') {
      log.warn('[AIService] Failed to decrypt API key, using plain text');
    }
    driver = makeDriver({ provider_type, api_key: key, base_url, max_tokens });
    drivers.set(cacheKey, driver);
  }
  return driver;
}

/** The provider of every request that names none. */
export function getDefaultProvider(): AiProvider {
  const provider = findDefaultProvider();
  if (!provider) throw new Error('未配置默认 AI Provider，请先在设置中配置');
  return provider;
}

/** Tries a provider as it stands in the settings form. */
export async function testProvider(input: ProviderInput): Promise<ProviderTestResult> {
  try {
    const driver = makeDriver({
      provider_type: input.provider_type,
      api_key: openFormKey(input.api_key),
      base_url: input.base_url ?? '',
      max_tokens: input.max_tokens ?? DEFAULT_MAX_TOKENS,
    });
    const completion = await driver(
      [
        { role: 'system', content: 'You are a helpful assistant.' },
        { role: 'user', content: 'Say "Hello from Quorvantile!" and nothing else.' },
      ],
      { model: input.model_id },
    );
    return { success: true, result: completion.result[0]?.value as string | undefined };
  } catch (error) {
    log.error('[IPC] testProvider failed:', error);
    return { success: false, error: errorMessage(error) };
  }
}

/** Takes the plain key. */
function makeDriver(connection: Connection): Driver {
  const send = makeWire(connection);
  return async (messages, { model, model_options, result_schema }) => {
    const reply = await send({
      model,
      messages: result_schema ? withSchema(messages, result_schema) : messages,
      ...model_options,
    });
    const read = result_schema
      ? readStructuredReply(reply.text, result_schema)
      : { result: reply.text.trim() === '' ? [] : [{ value: reply.text }] };
    return { ...read, token_usage: reply.token_usage };
  };
}

function makeWire({ provider_type, api_key, base_url, max_tokens }: Connection): Wire {
  const address = base_url.trim().replace(/\/+$/, '');
  if (provider_type === 'openai') {
    return openAiWire('https://api.openai.com/v1', api_key, 'max_completion_tokens');
  }
  if (provider_type === 'anthropic') {
    return anthropicWire(address || 'https://api.anthropic.com', api_key, max_tokens);
  }
  if (address === '') throw new Error('这个 Provider 没有填写服务地址（Base URL），请先在设置中补上');
  return openAiWire(address, api_key, 'max_tokens');
}

/**
 * The schema travels as text: services disagree on the forms of a structured-output mode, and all of them read. Prompts
 * that already quote it are sent as they are.
 */
function withSchema(messages: ChatMessage[], schema: JsonSchema): ChatMessage[] {
  const text = schemaText(schema);
  if (messages.some((message) => message.content.includes(text))) return messages;
  const content = `只回复一个 JSON 对象，不加任何其他文字，严格遵循以下 JSON Schema：\n${text}`;
  return [...messages.slice(0, 1), { role: 'system', content }, ...messages.slice(1)];
}
