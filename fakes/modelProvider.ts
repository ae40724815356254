/**
 * A stand-in for a model service on the loopback address. The model's name chooses how it behaves: "ok", "prose" (no
 * JSON), "cut" (half of the JSON), "fenced", "empty", "refuse-503" or "slow-2000" (milliseconds).
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { ChatMessage } from '../src/shared/records/prompt.ts';
import { createEmbeddingService, type EmbeddingRequest } from './embeddings.ts';
import { type JsonRequest, type JsonServer, startJsonServer } from './jsonServer.ts';
import { sampleAnswer } from './sampleAnswers.ts';

export interface ModelRequest extends JsonRequest {
  body: {
    model: string;
    messages: { role: string; content: string }[];
    [field: string]: unknown;
  };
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
    provider_type: 'custom' as const,
    api_key: 'test-key',
    base_url: `${url}/v1`,
    model_id: modelId,
    is_default: true,
  };
}

/** The answer of a model service, for whoever stands before one. */
export async function answerModelRequest(
  request: ModelRequest,
  ownAnswer: FakeModelProvider['answer'] = () => null,
): Promise<{ status: number; body: object }> {
  const { model, messages } = request.body;
  const [behaviour, amount] = model.split('-');
  // As some services do, this one quotes the key that it refuses.
  if (model === 'refuse-401')
    return { status: 401, body: refusal(`密钥不对：${request.headers.authorization}`) };
  if (behaviour === 'refuse') return { status: Number(amount), body: refusal('服务暂时不可用，请稍后再试') };
  // A reply that is still to come must not keep the process alive once the service is closed.
  if (behaviour === 'slow') await delay(Number(amount), undefined, { ref: false });
  const prompt = messages.findLast((message) => message.role === 'user')?.content ?? '';
  const answer = (await ownAnswer(prompt, request)) ?? sampleAnswer(prompt, messages as ChatMessage[]);
  if (answer === null) return { status: 400, body: refusal('这个假模型还没有这类请求的示例回答') };
  const text = distort(typeof answer === 'string' ? answer : JSON.stringify(answer, null, 2), behaviour!);
  const sent = messages.reduce((sum, message) => sum + message.content.length, 0);
  const reply = request.path.endsWith('/messages') ? anthropicReply : openAiReply;
  return { status: 200, body: reply(text, sent) };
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

/** One token for every character is close enough for Chinese. */
function openAiReply(text: string, sent: number) {
  return {
    object: 'chat.completion',
    choices: [{ index: 0, message: { role: 'assistant', content: text }, finish_reason: 'stop' }],
    usage: {
      prompt_tokens: sent,
      completion_tokens: text.length,
      total_tokens: sent + text.length,
      prompt_tokens_details: { cached_tokens: 0 },
    },
  };
}

function anthropicReply(text: string, sent: number) {
  return {
    type: 'message',
    role: 'assistant',
    content: [{ type: 'text', text }],
    usage: { input_tokens: sent, output_tokens: text.length, cache_read_input_tokens: 0 },
  };
}

function refusal(message: string) {
  return { error: { message } };
}
