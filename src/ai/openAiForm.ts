import { type AnswerForm, plainText } from './answer.ts';
import { BETWEEN_TEXTS, toConversation } from './conversation.ts';
import type { WireForm } from './wire.ts';

interface Usage {
  prompt_tokens?: number;
  completion_tokens?: number;
  total_tokens?: number;
  prompt_tokens_details?: { cached_tokens?: number } | null;
  /** Other names of the same. */
  prompt_cache_hit_tokens?: number;
  cached_tokens?: number;
}

interface Event {
  choices?: {
    delta?: { content?: unknown };
    message?: { content?: unknown };
    finish_reason?: string | null;
    usage?: Usage | null;
  }[];
  usage?: Usage | null;
}

const answerForm: AnswerForm<Event, Usage> = {
  read: ({ choices, usage }) => {
    if (!Array.isArray(choices)) return usage ? { usage } : null;
    const [{ delta, message, finish_reason, usage: ownUsage } = {}] = choices;
    return {
      text: plainText(delta?.content),
      whole: message && plainText(message.content),
      ending: finish_reason,
      usage: usage ?? ownUsage,
    };
  },
  count: (usage) => ({
    prompt: usage.prompt_tokens,
    result: usage.completion_tokens,
    total: usage.total_tokens,
    prompt_cached:
      usage.prompt_tokens_details?.cached_tokens ?? usage.prompt_cache_hit_tokens ?? usage.cached_tokens,
  }),
};

/** `limitField` differs because newer models of OpenAI itself refuse the name that all others expect. */
export function openAiForm(
  address: string,
  key: string,
  limitField: 'max_tokens' | 'max_completion_tokens',
): WireForm {
  return {
    ...answerForm,
    url: `${address}/chat/completions`,
    headers: { authorization: `Bearer ${key}` },
    body: ({ model, messages, max_tokens, temperature }) => {
      const { system, turns } = toConversation(messages);
      if (system.length > 0) turns.unshift({ role: 'system', content: system.join(BETWEEN_TEXTS) });
      return {
        model,
        messages: turns,
        [limitField]: max_tokens,
        temperature,
        stream: true,
        stream_options: { include_usage: true },
      };
    },
  };
}
