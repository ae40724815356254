/**
 * What the real services refuse and how they answer, each rule with the place where it is told. The model's name chooses:
 * whoever enters "gpt-4o" in the settings meets the limits of GPT-4o.
 */
import type { Reply } from './jsonServer.ts';

export interface ChatBody {
  model: string;
  messages: { role: string; content: string }[];
  system?: { type: 'text'; text: string; cache_control?: object }[];
  temperature?: number;
  max_tokens?: number;
  max_completion_tokens?: number;
  stream?: boolean;
  stream_options?: { include_usage?: boolean };
  [field: string]: unknown;
}

/** Its refusal, when the request breaks the rule. */
type Rule = (body: ChatBody) => Reply | false;

export interface ModelService {
  rules?: Rule[];
  /** The messages of which the model takes notice. */
  heeds?: (messages: ChatBody['messages']) => ChatBody['messages'];
  /** Where an answer ends when the request sets no limit, in tokens. */
  usualLimit?: number;
  /** What stands in the text before the answer. */
  thoughts?: string;
  /** The answer's text as this service wraps it. */
  wrap?: (text: string) => unknown;
  /** Counts the tokens inside the last choice. */
  countsInChoice?: boolean;
  /** Speaks Anthropic's form. */
  isAnthropic?: boolean;
}

const refusal = (message: string, more: object = {}, status = 400): Reply => ({
  status,
  body: { error: { message, type: 'invalid_request_error', param: null, code: null, ...more } },
});

const temperatureOtherThan1 =
  (refuse: (temperature: number) => Reply): Rule =>
  ({ temperature = 1 }) =>
    temperature !== 1 && refuse(temperature);

const longerThan =
  (limit: number, refuse: (sent: number) => Reply): Rule =>
  ({ max_completion_tokens = 0, max_tokens: sent = max_completion_tokens }) =>
    sent > limit && refuse(sent);

/** What is read and what is written share one space. */
const moreThanFits =
  (space: number, refuse: (read: number, sent: number) => Reply): Rule =>
  ({ messages, max_tokens: sent = 0 }) => {
    const read = messages.reduce((sum, { content }) => sum + content.length, 0);
    return read + sent > space && refuse(read, sent);
  };

const withoutStream =
  (reply: Reply): Rule =>
  ({ stream }) =>
    !stream && reply;

/** The template of the model takes one system message, and then the user and the assistant in turns. */
const strictTemplate =
  (message: string): Rule =>
  ({ messages }) => {
    const talk = messages.slice(messages[0]?.role === 'system' ? 1 : 0);
    const isFine = talk.length > 0 && talk.every(({ role }, i) => role === (i % 2 ? 'assistant' : 'user'));
    return !isFine && refusal(message, { type: 'BadRequestError', code: 400 });
  };

/** Cuts the beginning of what is too long, in silence. */
const lastCharacters =
  (space: number): ModelService['heeds'] =>
  (messages) => {
    let left = space;
    const kept = messages.toReversed().map(({ role, content }) => {
      const end = content.slice(Math.max(0, content.length - left));
      left -= end.length;
      return { role, content: end };
    });
    return kept.toReversed();
  };

/** Rules of the whole Anthropic service. */
export const ANTHROPIC_RULES: Rule[] = [
  // platform.claude.com/docs/en/api/messages
  ({ max_tokens }) => max_tokens === undefined && refusal('max_tokens: Field required'),
  ({ temperature = 1 }) => temperature > 1 && refusal('temperature: range: 0..1'),
  ({ messages }) =>
    messages.some(({ role }) => role === 'system') && refusal('messages: Unexpected role "system"'),
  ({ messages, system = [] }) =>
    [...messages.map(({ content }) => content), ...system.map(({ text }) => text)].includes('') &&
    refusal('messages: text content blocks must be non-empty'),
  // anthropics/claude-code#8901
  ({ system = [] }) => {
    const marks = system.filter(({ cache_control }) => cache_control).length;
    return marks > 4 && refusal(`A maximum of 4 blocks with cache_control may be provided. Found ${marks}.`);
  },
  // smallmain/vscode-unify-chat-provider#249
  ({ messages }) =>
    messages.at(-1)?.role !== 'user' &&
    refusal(
      'This model does not support assistant message prefill. The conversation must end with a user message.',
    ),
];

export const SERVICES: Record<string, ModelService> = {
  'gpt-5': {
    rules: [
      // ITSpecialist111/ai_automation_suggester#38
      ({ max_tokens }) =>
        max_tokens !== undefined &&
        refusal(
          "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
          { param: 'max_tokens', code: 'unsupported_parameter' },
        ),
      // HKUDS/nanobot#370, diffbot/code-gpt-docs#445
      temperatureOtherThan1((sent) =>
        refusal(
          `Unsupported value: 'temperature' does not support ${sent} with this model. Only the default (1) value is supported.`,
          { param: 'temperature', code: 'unsupported_value' },
        ),
      ),
    ],
  },
  o3: {
    rules: [
      // RooCodeInc/Roo-Code#6868
      ({ stream }) =>
        stream === true &&
        refusal(
          'Your organization must be verified to stream this model. Please go to: https://platform.openai.com/settings/organization/general and click on Verify Organization.',
          { param: 'stream', code: 'unsupported_value' },
        ),
      // BerriAI/litellm#5803
      ({ stream, stream_options }) =>
        !stream &&
        stream_options !== undefined &&
        refusal("The 'stream_options' parameter is only allowed when 'stream' is enabled.", {
          param: 'stream_options',
        }),
    ],
  },
  'gpt-4o': {
    rules: [
      // charmbracelet/catwalk#41
      longerThan(16_384, (sent) =>
        refusal(
          `max_tokens is too large: ${sent}. This model supports at most 16384 completion tokens, whereas you provided ${sent}.`,
          { param: 'max_tokens', code: 'invalid_value' },
        ),
      ),
    ],
  },
  'claude-opus-4-7': {
    isAnthropic: true,
    rules: [
      // RooCodeInc/Roo-Code#12162, HKUDS/nanobot#3418: in whatever value
      ({ temperature }) =>
        temperature !== undefined && refusal('`temperature` is deprecated for this model.'),
    ],
  },
  'claude-opus-4-1': {
    isAnthropic: true,
    rules: [
      // Effect-TS/effect#7129
      longerThan(32_000, (sent) =>
        refusal(
          `max_tokens: ${sent} > 32000, which is the maximum allowed number of output tokens for claude-opus-4-1-20250805`,
        ),
      ),
    ],
  },
  'gemini-2.5-pro': {
    // olimorris/codecompanion.nvim#2522, microsoft/autogen#6117
    heeds: (messages) => {
      const last = messages.findLast(({ role }) => role === 'system');
      return messages.filter((message) => message.role !== 'system' || message === last);
    },
  },
  'gemma-3-27b-it': {
    rules: [
      // microsoft/vscode#258088, with an error in a list as all of Google's
      ({ messages }) =>
        messages.some(({ role }) => role === 'system') && {
          status: 400,
          body: [
            {
              error: {
                code: 400,
                message: 'Developer instruction is not enabled for models/gemma-3-27b-it',
                status: 'INVALID_ARGUMENT',
              },
            },
          ],
        },
    ],
  },
  'kimi-k2.6': {
    // CherryHQ/cherry-studio#14573
    rules: [temperatureOtherThan1(() => refusal('invalid temperature: only 1 is allowed for this model'))],
    // northes/go-moonshot#17
    countsInChoice: true,
    // RooCodeInc/Roo-Code#7673
    usualLimit: 1024,
  },
  'qwen-max': {
    rules: [
      // anomalyco/opencode#16971
      longerThan(8192, () =>
        refusal('<400> InternalError.Algo.InvalidParameter: Range of max_tokens should be [1, 8192]', {
          code: 'invalid_parameter_error',
        }),
      ),
    ],
  },
  'qwen3-32b': {
    rules: [
      // infiniflow/ragflow#5912, infiniflow/ragflow#8972
      withoutStream(
        refusal('parameter.enable_thinking must be set to false for non-streaming calls', {
          code: 'invalid_parameter_error',
        }),
      ),
    ],
  },
  // On vLLM, llama.cpp or LM Studio: vllm-project/vllm#41114
  'qwen3.5-27b': { rules: [strictTemplate('System message must be at the beginning.')] },
  'gemma-3-12b': {
    rules: [
      // vllm-project/vllm#6862, google/adk-python#1373
      strictTemplate(
        'After the optional system message, conversation roles must alternate user/assistant/user/assistant/...',
      ),
    ],
  },
  'qwen3-8b': {
    rules: [
      // vllm-project/vllm#42474
      moreThanFits(40_960, (read, sent) =>
        refusal(
          `This model's maximum context length is 40960 tokens. However, you requested ${sent} output tokens and your prompt contains at least ${read} input tokens, for a total of at least ${read + sent} tokens.`,
          { type: 'BadRequestError', code: 400 },
        ),
      ),
    ],
  },
  // On Ollama, set as the README says: ollama/ollama#3839
  'llama3.2': { heeds: lastCharacters(32_768) },
  // At SiliconFlow
  'Qwen/Qwen2.5-32B-Instruct': {
    rules: [
      // FoundationAgents/OpenManus#309
      moreThanFits(32_768, (read, sent) => ({
        status: 400,
        body: {
          code: 20015,
          message: `max_total_tokens (${read + sent}) must be less than or equal to max_seq_len (32768)`,
          data: null,
        },
      })),
    ],
    // chatboxai/chatbox#2093
    usualLimit: 512,
  },
  // At OpenRouter, which counts the longest answer that is allowed before a word of it is written
  'anthropic/claude-sonnet-4.5': {
    rules: [
      // can1357/oh-my-pi#9569
      longerThan(30_104, (sent) =>
        refusal(
          `This request requires more credits, or fewer max_tokens. You requested up to ${sent} tokens, but can only afford 30104.`,
          { code: 402 },
          402,
        ),
      ),
    ],
  },
  'doubao-1-5-pro-32k': {
    rules: [
      // langgenius/dify#13451, yiliqi78/TOKENICODE#3
      longerThan(12_288, (sent) =>
        refusal(
          `The parameter \`max_tokens\` specified in the request are not valid: integer above maximum value, expected a value <= 12288, but got ${sent} instead. Request id: 0217724325966514087c9e55f8b322b82cd17f72450d06e16ef7b`,
          { code: 'InvalidParameter', param: 'max_tokens', type: 'BadRequest' },
        ),
      ),
    ],
    // cloudwego/eino-ext#597
    usualLimit: 4096,
  },
  'glm-4-flash': {
    rules: [
      // ysr666/dsh-vision-router#374
      longerThan(16_384, () => refusal('max_tokens参数非法：限制数值范围[1,16384]', { code: '1210' })),
    ],
  },
  'deepseek-chat': {
    rules: [
      // deepseek-ai/DeepSeek-V3#69
      longerThan(8192, () =>
        refusal('Invalid max_tokens value, the valid range of max_tokens is [1, 8192]', {
          code: 'invalid_request_error',
        }),
      ),
    ],
  },
  // deepseek-ai/DeepSeek-R1#352: the template has written the opening tag already
  'deepseek-r1': {
    thoughts: '先打个草稿：{"nodes": [{"title": "草稿"}], "reply": "草稿"}，再写正式的。\n</think>\n\n',
  },
  'mistral-large': {
    rules: [
      // openai/openai-agents-python#442
      ({ stream_options }) =>
        stream_options !== undefined && {
          status: 422,
          body: {
            object: 'error',
            message: {
              detail: [
                {
                  type: 'extra_forbidden',
                  loc: ['body', 'stream_options', 'include_usage'],
                  msg: 'Extra inputs are not permitted',
                  input: true,
                },
              ],
            },
            type: 'invalid_request_error',
          },
        },
    ],
  },
  // NousResearch/hermes-agent#4748
  'magistral-medium': {
    wrap: (text) => [
      { type: 'thinking', thinking: [{ type: 'text', text: '{"nodes": "草稿"}' }] },
      { type: 'text', text },
    ],
  },
  // misospace/pr-reviewer-action#23: a relay behind Cloudflare ends a connection that says nothing for 100 s
  'relayed-model': {
    rules: [
      withoutStream({ status: 524, type: 'text/html', body: '<title>524: A timeout occurred</title>' }),
    ],
  },
};
