import { type AnswerForm, plainText } from './answer.ts';
import { BETWEEN_TEXTS, toConversation } from './conversation.ts';
import type { WireForm } from './wire.ts';

interface Usage {
  input_tokens?: number;
  output_tokens?: number;
  cache_read_input_tokens?: number | null;
  cache_creation_input_tokens?: number | null;
}

interface Event {
  type?: string;
  /** Of a whole answer. */
  content?: unknown;
  stop_reason?: string | null;
  /** Of the event that opens a stream. */
  message?: { usage?: Usage };
  delta?: { text?: string; stop_reason?: string | null };
  usage?: Usage;
}

const answerForm: AnswerForm<Event, Usage> = {
  read: ({ type, content, stop_reason, message, delta, usage }) => {
    if (type === 'message') return { whole: plainText(content), ending: stop_reason, usage };
    if (!message && !delta) return null;
    return { text: delta?.text, ending: delta?.stop_reason, usage: usage ?? message?.usage };
  },
  // What was read from the cache or written into it is counted beside the rest.
  count: ({ input_tokens, output_tokens: result, cache_read_input_tokens, cache_creation_input_tokens }) => {
    if (input_tokens === undefined || result === undefined) return { result };
    const prompt = input_tokens + (cache_read_input_tokens ?? 0) + (cache_creation_input_tokens ?? 0);
    return { prompt, result, total: prompt + result, prompt_cached: cache_read_input_tokens ?? undefined };
  },
};

/** What stands before a mark costs a tenth when it comes again within minutes, as most of a lesson does with each turn. */
const CACHED = { cache_control: { type: 'ephemeral' } };
const MOST_MARKS = 4;
const WORTH_A_MARK = 1000;

export function anthropicForm(address: string, key: string): WireForm {
  return {
    ...answerForm,
    url: `${address}/v1/messages`,
    headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
    body: ({ model, messages, max_tokens, temperature }) => {
      const { system, turns } = toConversation(messages);
      const long = system.filter((text) => text.length >= WORTH_A_MARK).slice(-MOST_MARKS);
      return {
        model,
        system: system.map((text, index) => ({
          type: 'text',
          text: index === 0 ? text : BETWEEN_TEXTS + text,
          ...(long.includes(text) && CACHED),
        })),
        messages: turns,
        max_tokens,
        temperature: temperature === undefined ? undefined : Math.min(temperature, 1),
        stream: true,
      };
    },
  };
}
