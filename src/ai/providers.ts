/** Turns a provider's record into a driver: chat messages in, one complete reply out. */

import { openSecret } from '../base/secrets.ts';
import { findDefaultProvider } from '../db/providers.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { isRecord } from '../shared/looseValues.ts';
import type { TokenUsage } from '../shared/records/llmLog.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import {
  type AiProvider,
  DEFAULT_MAX_TOKENS,
  DEFAULT_TEMPERATURE,
  type ProviderInput,
  type ProviderTestResult,
  type ProviderType,
} from '../shared/records/provider.ts';
import { anthropicForm } from './anthropicForm.ts';
import { openAiForm } from './openAiForm.ts';
import { openFormKey } from './providerSettings.ts';
import { type JsonSchema, type ReadReply, readStructuredReply, schemaText } from './structuredReply.ts';
import { openWire, type WireForm } from './wire.ts';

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
  /** The reply ended too early and nothing can be made of it, but it was paid for. */
  unfinished?: { message: string; data: string };
}

type Driver = (messages: ChatMessage[], options: CallOptions, signal?: AbortSignal) => Promise<Completion>;

const OWN_ADDRESSES: Partial<Record<ProviderType, string>> = {
  openai: 'https://api.openai.com/v1',
  anthropic: 'https://api.anthropic.com',
  google: 'https://generativelanguage.googleapis.com/v1beta/openai',
};

const TOO_LONG =
  '模型的回复太长，没写完就被截断了。请把要求改小一些，或在设置中调大「最大 Token」，或换一个能写更长回复的模型';
const FILTERED = '模型服务的内容审查拦下了这次回复，请换个说法，或换一个模型';

/** By the word in which a service says why a reply ended. */
const EARLY_ENDINGS: Record<string, string> = {
  length: TOO_LONG,
  max_tokens: TOO_LONG,
  model_context_window_exceeded: TOO_LONG,
  content_filter: FILTERED,
  refusal: FILTERED,
};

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
    const { max_tokens = DEFAULT_MAX_TOKENS, temperature = DEFAULT_TEMPERATURE } = input;
    const { result, unfinished } = await driver(
      [
        { role: 'system', content: 'You are a helpful assistant.' },
        { role: 'user', content: 'Say "Hello from Quorvantile!" and nothing else.' },
      ],
      // As the editor's tasks do: what works here works there.
      { model: input.model_id, model_options: { max_tokens, temperature } },
    );
    if (unfinished) throw new Error(unfinished.message);
    if (result.length === 0) throw new Error('模型的回复是空的，请检查模型 ID，或换一个模型');
    return { success: true, result: result[0]!.value as string };
  } catch (error) {
    log.error('[IPC] testProvider failed:', error);
    return { success: false, error: errorMessage(error) };
  }
}

/** Takes the plain key. */
function makeDriver(connection: Connection): Driver {
  const send = openWire(makeForm(connection), connection.api_key);
  return async (messages, { model, model_options, result_schema }, signal) => {
    const request = {
      model,
      messages: result_schema ? withSchema(messages, result_schema) : messages,
      max_tokens: connection.max_tokens,
      ...model_options,
    };
    const { text, ending, token_usage } = await send(request, signal);
    const reply = withoutThoughts(text);
    const read = result_schema
      ? readStructuredReply(reply, result_schema)
      : { result: reply.trim() === '' ? [] : [{ value: reply }] };
    const message = isRecord(read.result[0]?.value) ? undefined : EARLY_ENDINGS[ending];
    return { ...read, token_usage, ...(message && { unfinished: { message, data: text } }) };
  };
}

/** Some models leave their thoughts before the answer; of their tags some servers show the closing one alone. */
function withoutThoughts(text: string): string {
  const [thoughts, ...answer] = text.split('</think>');
  if (answer.length === 0) return text.trimStart().startsWith('<think>') ? '' : text;
  return /^\s*[{[`]/.test(thoughts!) ? text : answer.join('</think>').trimStart();
}

function makeForm({ provider_type, api_key, base_url }: Connection): WireForm {
  // People also copy the address of a single call.
  const given = base_url.trim().replace(/(?:\/(?:chat\/completions|messages))?\/*$/, '');
  const address = (provider_type !== 'openai' && given) || OWN_ADDRESSES[provider_type];
  if (!address) throw new Error('这个 Provider 没有填写服务地址（Base URL），请先在设置中补上');
  if (!/^https?:/i.test(address)) throw new Error('服务地址（Base URL）要以 https:// 或 http:// 开头');
  if (provider_type === 'anthropic') return anthropicForm(address.replace(/\/v1$/, ''), api_key);
  return openAiForm(address, api_key, provider_type === 'openai' ? 'max_completion_tokens' : 'max_tokens');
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
