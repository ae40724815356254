/**
 * How a chat travels to a model service and back. There are two forms, the one of OpenAI, which most services speak,
 * and the one of Anthropic. One call is one request: nothing is retried, and a refusal or an outage throws.
 */
import type { Agent, RequestInit, Response } from 'undici';
import { parseWithoutSecret, withoutSecret } from '../base/withoutSecret.ts';
import type { TokenUsage } from '../shared/records/llmLog.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';

interface ChatRequest {
  model: string;
  messages: ChatMessage[];
  max_tokens?: number;
  temperature?: number;
}

interface ChatReply {
  text: string;
  token_usage: TokenUsage;
}

export type Wire = (request: ChatRequest) => Promise<ChatReply>;

/**
 * A reply that isn't streamed sends nothing until it is complete, so the limits lie above the longest wait of a call.
 * No connection is kept: one that the service has closed meanwhile would fail the next call.
 */
const REPLY_LIMIT_MS = 660_000;
let agent: Agent | undefined;

/** Loads the package at the first call, since at the host's start people would wait for it. */
async function send(url: string, request: RequestInit): Promise<Response> {
  const { Agent, fetch } = await import('undici');
  agent ??= new Agent({ headersTimeout: REPLY_LIMIT_MS, bodyTimeout: REPLY_LIMIT_MS, pipelining: 0 });
  return fetch(url, { ...request, dispatcher: agent });
}

interface OpenAiReply {
  choices?: { message?: { content?: string | null } }[];
  usage?: {
    prompt_tokens?: number;
    completion_tokens?: number;
    total_tokens?: number;
    prompt_tokens_details?: { cached_tokens?: number } | null;
  } | null;
}

/** `limitField` differs because newer models of OpenAI itself refuse the name that all others expect. */
export function openAiWire(
  baseUrl: string,
  key: string,
  limitField: 'max_tokens' | 'max_completion_tokens',
): Wire {
  return async ({ model, messages, max_tokens, temperature }) => {
    const reply = await post<OpenAiReply>(
      `${baseUrl}/chat/completions`,
      key,
      { authorization: `Bearer ${key}` },
      { model, messages, [limitField]: max_tokens, temperature },
    );
    if (!Array.isArray(reply.choices)) throw new Error(refusal(reply, '模型服务的回复里没有内容'));
    return {
      text: reply.choices[0]?.message?.content ?? '',
      token_usage: {
        prompt: reply.usage?.prompt_tokens,
        result: reply.usage?.completion_tokens,
        total: reply.usage?.total_tokens,
        prompt_cached: reply.usage?.prompt_tokens_details?.cached_tokens,
      },
    };
  };
}

interface AnthropicReply {
  content?: { type: string; text?: string }[];
  usage?: { input_tokens?: number; output_tokens?: number; cache_read_input_tokens?: number | null };
}

/** `defaultLimit` serves the calls that bring no limit of their own, since this form demands one. */
export function anthropicWire(baseUrl: string, key: string, defaultLimit: number): Wire {
  return async ({ model, messages, max_tokens, temperature }) => {
    const system = messages.filter((message) => message.role === 'system');
    const talk = messages.filter((message) => message.role !== 'system');
    // The talk must begin with the user, while the transcript of a lesson may begin with the teacher.
    if (talk[0]?.role !== 'user') talk.unshift({ role: 'user', content: '请开始。' });
    const reply = await post<AnthropicReply>(
      `${baseUrl}/v1/messages`,
      key,
      { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
      {
        model,
        system: system.map((message) => message.content).join('\n\n') || undefined,
        messages: talk,
        max_tokens: max_tokens ?? defaultLimit,
        temperature: temperature === undefined ? undefined : Math.min(temperature, 1),
      },
    );
    if (!Array.isArray(reply.content)) throw new Error(refusal(reply, '模型服务的回复里没有内容'));
    const { input_tokens: prompt, output_tokens: result } = reply.usage ?? {};
    return {
      text: reply.content.map((part) => (part.type === 'text' ? (part.text ?? '') : '')).join(''),
      token_usage: {
        prompt,
        result,
        total: prompt === undefined || result === undefined ? undefined : prompt + result,
        prompt_cached: reply.usage?.cache_read_input_tokens ?? undefined,
      },
    };
  };
}

/** What a header can carry. A key that was copied with a word beside it holds more. */
const SENDABLE = /^[\x20-\x7e]*$/;

/** The key is taken out of all that comes back. */
async function post<Reply>(
  url: string,
  key: string,
  headers: Record<string, string>,
  body: object,
): Promise<Reply> {
  if (!SENDABLE.test(key.trim())) throw new Error('API Key 里混进了中文或换行，请在设置中重新填写');
  let status: number;
  let text: string;
  try {
    const response = await send(url, {
      method: 'POST',
      headers: { ...headers, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    status = response.status;
    text = await response.text();
  } catch (error) {
    const { message, cause } = error as Error;
    const reason = (cause as Error | undefined)?.message || message;
    throw new Error(`连不上模型服务 ${url}：${withoutSecret(reason, key)}`);
  }
  const reply = parsed(text, key);
  if (status < 200 || status > 299) {
    throw new Error(`${refusal(reply, '模型服务拒绝了请求')}（HTTP ${status}）`);
  }
  if (typeof reply !== 'object' || reply === null) {
    throw new Error(`${url} 的回复不是 JSON，请检查服务地址`);
  }
  return reply as Reply;
}

function parsed(text: string, key: string): unknown {
  try {
    return parseWithoutSecret(text, key);
  } catch {
    return null;
  }
}

/** The service's own words about what went wrong; services put them in different places. */
function refusal(reply: unknown, otherwise: string): string {
  const { error, message, detail } = (reply ?? {}) as Record<string, unknown>;
  const words = [(error as { message?: unknown } | null | undefined)?.message, error, message, detail];
  return words.find((word): word is string => typeof word === 'string' && word !== '') ?? otherwise;
}
