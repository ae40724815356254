/**
 * A stand-in for a model service on the loopback address. The model's name chooses how it behaves: as the service that has
 * such a model ("gpt-5", "gemini-2.5-pro" and so on), or "ok", "prose" (no JSON), "cut" (half of the JSON), "fenced",
 * "empty", "long" (longer than the limit), "whole" (no stream), "torn" (the stream breaks off), "refuse-503", a refusal of a
 * real service ("qwen-no-money") or "slow-2000" (milliseconds).
 */
import { Readable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { BETWEEN_TEXTS } from '../src/ai/conversation.ts';
import type { ChatMessage } from '../src/shared/records/prompt.ts';
import { createEmbeddingService, type EmbeddingRequest } from './embeddings.ts';
import { type JsonRequest, type JsonServer, type Reply, startJsonServer } from './jsonServer.ts';
import { anthropicReply, openAiReply } from './modelForms.ts';
import { ANTHROPIC_RULES, type ChatBody, SERVICES } from './modelServices.ts';
import { throughCache } from './promptCache.ts';
import { REFUSALS } from './refusals.ts';
import { sampleAnswer } from './sampleAnswers.ts';

export interface ModelRequest extends JsonRequest {
  body: ChatBody;
}

export interface FakeModelProvider extends JsonServer {
  requests: ModelRequest[];
  /** Replaces the sample answers, at once or later; null gives the sample all the same. */
  answer: (prompt: string, request: ModelRequest) => unknown;
}

export async function startModelProvider(port = 0): Promise<FakeModelProvider> {
  const embed = createEmbeddingService();
  const server = await startJsonServer(port, async (request) => {
    const { method, path } = request;
    if (method === 'POST' && path === '/v1/embeddings') return embed(request.body as EmbeddingRequest);
    if (method !== 'POST' || !/^\/v1\/(?:chat\/completions|messages)$/.test(path)) {
      return { status: 404, body: refusal(`没有这个地址：${method} ${path}`) };
    }
    return answerModelRequest(request as ModelRequest, provider.answer);
  });
  const provider = Object.assign(server, { answer: () => null }) as FakeModelProvider;
  return provider;
}

/** What a user enters in the settings to have it answer everything. */
export function fakeProvider({ url }: Pick<JsonServer, 'url'>, modelId = 'ok') {
  return {
    display_name: '假模型',
    provider_type: SERVICES[modelId]?.isAnthropic ? ('anthropic' as const) : ('custom' as const),
    api_key: 'test-key',
    base_url: `${url}/v1`,
    model_id: modelId,
    is_default: true,
  };
}

/** The texts of which the program has put the messages together. */
export function textsOf({ body: { system = [], messages } }: ModelRequest): ChatMessage[] {
  const rules = { role: 'system', content: system.map(({ text }) => text).join('') };
  return [...(system.length > 0 ? [rules] : []), ...messages].flatMap(({ role, content }) =>
    content.split(BETWEEN_TEXTS).map((text) => ({ role, content: text }) as ChatMessage),
  );
}

/** The answer of a model service, for whoever stands before one. */
export async function answerModelRequest(
  request: ModelRequest,
  ownAnswer: FakeModelProvider['answer'] = () => null,
): Promise<Reply> {
  const { body, headers } = request;
  const [behaviour, amount] = body.model.split('-');
  const refused = REFUSALS[body.model];
  if (refused) return refused;
  // As some services do, this one quotes the key that it refuses.
  if (body.model === 'refuse-401')
    return { status: 401, body: refusal(`密钥不对：${headers.authorization}`) };
  if (behaviour === 'refuse') return { status: Number(amount), body: refusal('服务暂时不可用，请稍后再试') };
  // A reply that is still to come must not keep the process alive once the service is closed.
  if (behaviour === 'slow') await delay(Number(amount), undefined, { ref: false });

  const isAnthropic = request.path.endsWith('/messages');
  const service = SERVICES[body.model] ?? {};
  for (const rule of [...(isAnthropic ? ANTHROPIC_RULES : []), ...(service.rules ?? [])]) {
    const refused = rule(body);
    if (refused) return refused;
  }
  const messages = service.heeds?.(body.messages) ?? body.messages;
  const heeded = { ...request, body: { ...body, messages } };
  const texts = textsOf(heeded);
  const prompt = texts.findLast(({ role }) => role === 'user')?.content ?? '';
  const answer = (await ownAnswer(prompt, heeded)) ?? sampleAnswer(prompt, texts);
  if (answer === null) return { status: 400, body: refusal('这个假模型还没有这类请求的示例回答') };

  const whole = distort(typeof answer === 'string' ? answer : JSON.stringify(answer, null, 2), behaviour!);
  const said = (service.thoughts ?? '') + whole;
  const limit = body.max_tokens ?? body.max_completion_tokens ?? service.usualLimit;
  const text = said.slice(0, behaviour === 'long' ? said.length / 2 : limit);
  const read = texts.reduce((sum, { content }) => sum + content.length, 0);
  const shown = { text, isCut: text.length < said.length, read };
  const asked = behaviour === 'whole' ? { ...body, stream: false } : body;
  const reply = isAnthropic
    ? anthropicReply({ ...shown, ...throughCache(body) }, asked)
    : openAiReply(shown, asked, service);
  return behaviour === 'torn' ? broken(reply) : reply;
}

function distort(text: string, behaviour: string): string {
  switch (behaviour) {
    case 'prose':
      return '光合作用是绿色植物利用光能，把二氧化碳和水变成糖类并放出氧气的过程。';
    case 'cut':
      return text.slice(0, text.length / 2);
    case 'fenced':
      return `\`\`\`json\n${text}\n\`\`\``;
    case 'empty':
      return '';
    default:
      return text;
  }
}

/** The connection ends after the first piece. */
function broken({ type, body }: Reply): Reply {
  const pieces = async function* () {
    for await (const piece of body as Readable) {
      yield piece;
      throw new Error('broken off');
    }
  };
  return { type, body: Readable.from(pieces()) };
}

function refusal(message: string) {
  return { error: { message } };
}
