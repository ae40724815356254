/** The two forms in which model services answer, OpenAI's and Anthropic's, each in one piece or as a stream. */
import { Readable } from 'node:stream';
import type { Reply } from './jsonServer.ts';
import type { ChatBody, ModelService } from './modelServices.ts';

export interface Answer {
  text: string;
  /** It reached the limit before its end. */
  isCut: boolean;
  /** Tokens that were read; one for each character is close enough for Chinese. */
  read: number;
  /** As many of them came from the cache, and as many went into it. */
  cached?: number;
  written?: number;
}

export function openAiReply(answer: Answer, request: ChatBody, service: ModelService): Reply {
  const { text, isCut, read, cached = 0 } = answer;
  const { wrap = (text: string) => text, countsInChoice } = service;
  const finish_reason = isCut ? 'length' : 'stop';
  const usage = {
    prompt_tokens: read,
    completion_tokens: text.length,
    total_tokens: read + text.length,
    prompt_tokens_details: { cached_tokens: cached },
  };
  if (!request.stream) {
    const message = { role: 'assistant', content: wrap(text) };
    return { body: { object: 'chat.completion', choices: [{ index: 0, message, finish_reason }], usage } };
  }
  const chunk = (delta: object, more: object = {}) => ({
    object: 'chat.completion.chunk',
    choices: [{ index: 0, delta, finish_reason: null, ...more }],
  });
  const isCounted = request.stream_options?.include_usage;
  return streamed([
    chunk({ role: 'assistant', content: '' }),
    ...piecesOf(text).map((piece) => chunk({ content: wrap(piece) })),
    chunk({}, { finish_reason, ...(countsInChoice && { usage }) }),
    ...(isCounted && !countsInChoice ? [{ object: 'chat.completion.chunk', choices: [], usage }] : []),
    '[DONE]',
  ]);
}

export function anthropicReply(answer: Answer, { stream }: ChatBody): Reply {
  const { text, isCut, read, cached = 0, written = 0 } = answer;
  const stop_reason = isCut ? 'max_tokens' : 'end_turn';
  const usage = {
    // What comes from the cache or goes into it is counted beside it.
    input_tokens: read - cached - written,
    cache_read_input_tokens: cached,
    cache_creation_input_tokens: written,
  };
  const message = { type: 'message', role: 'assistant' };
  const output_tokens = text.length;
  if (!stream) {
    const content = [{ type: 'text', text }];
    return { body: { ...message, content, stop_reason, usage: { ...usage, output_tokens } } };
  }
  return streamed([
    {
      type: 'message_start',
      message: { ...message, content: [], stop_reason: null, usage: { ...usage, output_tokens: 1 } },
    },
    { type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } },
    { type: 'ping' },
    ...piecesOf(text).map((piece) => ({
      type: 'content_block_delta',
      index: 0,
      delta: { type: 'text_delta', text: piece },
    })),
    { type: 'content_block_stop', index: 0 },
    { type: 'message_delta', delta: { stop_reason, stop_sequence: null }, usage: { output_tokens } },
    { type: 'message_stop' },
  ]);
}

const piecesOf = (text: string) => text.match(/.{1,40}/gsu) ?? [];

/** With comments that keep the connection alive, and sent in pieces that tear characters apart. */
function streamed(frames: (object | string)[]): Reply {
  const events = frames.map(
    (frame) => `: keep-alive\n\ndata: ${typeof frame === 'string' ? frame : JSON.stringify(frame)}\n\n`,
  );
  return { type: 'text/event-stream', body: Readable.from(torn(Buffer.from(events.join('')))) };
}

function* torn(bytes: Buffer): Generator<Buffer> {
  for (let at = 0; at < bytes.length; at += 1001) yield bytes.subarray(at, at + 1001);
}
