/**
 * How a chat travels to a model service and back. The answer comes as a stream, since relays end connections that are
 * silent for a minute, and is handed on when it is complete.
 */
import type { Agent, RequestInit, Response } from 'undici';
import { withoutSecret } from '../base/withoutSecret.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import { type Answer, type AnswerForm, readAnswer } from './answer.ts';
import { onItsTerms, type RequestBody } from './serviceTerms.ts';

interface ChatRequest {
  model: string;
  messages: ChatMessage[];
  max_tokens: number;
  temperature?: number;
}

/** There are two, the one of OpenAI, which most services speak, and the one of Anthropic. */
export interface WireForm extends AnswerForm {
  url: string;
  headers: Record<string, string>;
  body: (request: ChatRequest) => RequestBody;
}

type Wire = (request: ChatRequest, signal?: AbortSignal) => Promise<Answer>;

/**
 * A model that thinks may be silent for as long as a call may last. No connection is kept: one that the service has closed
 * meanwhile would fail the next call.
 */
const SILENCE_LIMIT_MS = 660_000;
let agent: Agent | undefined;

/** Loads the package at the first call, since at the host's start people would wait for it. */
async function send(url: string, request: RequestInit): Promise<Response> {
  const { Agent, fetch } = await import('undici');
  agent ??= new Agent({ headersTimeout: SILENCE_LIMIT_MS, bodyTimeout: SILENCE_LIMIT_MS, pipelining: 0 });
  return fetch(url, { ...request, dispatcher: agent });
}

/** What a header can carry. A key that was copied with a word beside it holds more. */
const SENDABLE = /^[\x20-\x7e]*$/;

/** The key is taken out of all that comes back. An outage throws; only what a service refuses is sent another way. */
export function openWire(form: WireForm, key: string): Wire {
  const { url } = form;
  const headers = { ...form.headers, 'content-type': 'application/json' };
  // To wherever a service sends us on, `fetch` takes every header along but `authorization`.
  const redirect = 'x-api-key' in headers ? 'error' : 'follow';
  const ask = async (body: string, signal?: AbortSignal): Promise<Answer> => {
    let response: Response;
    try {
      response = await send(url, { method: 'POST', headers, body, signal, redirect });
    } catch (error) {
      const { message, cause } = error as Error;
      const reason = withoutSecret((cause as Error | undefined)?.message || message, key);
      throw new Error(`连不上模型服务 ${url}，请检查网络和服务地址（${reason}）`);
    }
    return readAnswer(response, form, key);
  };
  return async (request, signal) => {
    if (!SENDABLE.test(key)) throw new Error('API Key 里混进了中文或换行，请在设置中重新填写');
    try {
      return await onItsTerms(`${url} ${request.model}`, form.body(request), (body) => ask(body, signal));
    } catch (error) {
      throw signal?.aborted ? signal.reason : error;
    }
  };
}
