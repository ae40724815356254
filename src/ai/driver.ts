/** Makes of a provider's connection what the program calls: chat messages in, one complete reply out. */
import { isRecord } from '../shared/looseValues.ts';
import type { TokenUsage } from '../shared/records/llmLog.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import type { AiProvider, ProviderInput, ProviderType } from '../shared/records/provider.ts';
import { BROKEN_OFF } from './answer.ts';
import { anthropicForm } from './anthropicForm.ts';
import { openAiForm } from './openAiForm.ts';
import { type JsonSchema, type ReadReply, readStructuredReply, schemaText } from './structuredReply.ts';
import { openWire, type WireForm } from './wire.ts';

export interface CallOptions {
  model: string;
  /** Other calls than the editor's tasks leave the temperature to the service, and take the provider's limit. */
  model_options?: { max_tokens: number; temperature: number };
  /** The reply must be one JSON object of this form. */
  result_schema?: JsonSchema;
  /** Ends a call that is made for no task. */
  signal?: AbortSignal;
}

/** An `error` says only that the reply doesn't fit the schema; a refused call or an outage throws. */
export interface Completion extends ReadReply {
  token_usage: TokenUsage;
  /** The reply ended too early and nothing can be made of it, but it was paid for. */
  unfinished?: { message: string; data: string };
}

export type Driver = (
  messages: ChatMessage[],
  options: CallOptions,
  signal?: AbortSignal,
) => Promise<Completion>;

export type Connection = Pick<AiProvider, 'provider_type' | 'api_key' | 'base_url' | 'max_tokens'>;

/** Takes the plain key. */
export function makeDriver(connection: Connection): Driver {
  const key = connection.api_key.trim();
  const send = openWire(chooseForm(connection, key), key);
  return async (messages, { model, model_options, result_schema }, signal) => {
    const request = {
      model: model.trim(),
      messages: result_schema ? withSchema(messages, result_schema) : messages,
      max_tokens: connection.max_tokens,
      ...model_options,
    };
    const { text, ending, token_usage } = await send(request, signal);
    const reply = withoutThoughts(text);
    const read = result_schema
      ? readStructuredReply(reply, result_schema)
      : { result: reply.trim() === '' ? [] : [{ value: reply }] };
    const [, message] = EARLY_ENDINGS.find(([pattern]) => pattern.test(ending)) ?? [];
    const isWhole = isRecord(read.result[0]?.value);
    return { ...read, token_usage, ...(message && !isWhole && { unfinished: { message, data: text } }) };
  };
}

const OWN_ADDRESSES: Partial<Record<ProviderType, string>> = {
  openai: 'https://api.openai.com/v1',
  anthropic: 'https://api.anthropic.com',
  google: 'https://generativelanguage.googleapis.com/v1beta/openai',
};

/** Where the calls of a provider go; empty when it has no address. */
export function serviceAddress({
  provider_type,
  base_url = '',
}: Pick<ProviderInput, 'provider_type' | 'base_url'>): string {
  // People also copy the address of a single call.
  const given = base_url.trim().replace(/(?<!\/)(?:\/+(?:chat\/completions|messages))?\/*$/, '');
  return (provider_type !== 'openai' && given) || OWN_ADDRESSES[provider_type] || '';
}

function chooseForm(connection: Connection, key: string): WireForm {
  const { provider_type } = connection;
  const address = serviceAddress(connection);
  if (!address) throw new Error('这个 Provider 没有填写服务地址（Base URL），请先在设置中补上');
  if (!/^https?:/i.test(address)) throw new Error('服务地址（Base URL）要以 https:// 或 http:// 开头');
  if (provider_type === 'anthropic') return anthropicForm(address.replace(/\/v1$/, ''), key);
  return openAiForm(address, key, provider_type === 'openai' ? 'max_completion_tokens' : 'max_tokens');
}

const TOO_LONG =
  '模型的回复太长，没写完就被截断了。请把要求改小一些，或在设置中调大「最大 Token」，或换一个能写更长回复的模型';
const FILTERED = '模型服务的内容审查拦下了这次回复，请换个说法，或换一个模型';

/** By the word in which a service says why a reply ended. */
const EARLY_ENDINGS: [RegExp, string][] = [
  [/length|max_tokens|context_window/i, TOO_LONG],
  [/filter|refusal|safety|recitation|prohibited|blocklist|sensitive/i, FILTERED],
  [/error|insufficient/i, BROKEN_OFF],
];

/** Some models leave their thoughts before the answer; of their tags some servers show the closing one alone. */
function withoutThoughts(text: string): string {
  const [thoughts, ...answer] = text.split('</think>');
  if (answer.length === 0) return text.trimStart().startsWith('<think>') ? '' : text;
  return /^\s*[{[`]/.test(thoughts!) ? text : answer.join('</think>').trimStart();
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
