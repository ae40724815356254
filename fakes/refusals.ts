/** How real services turn away an account, a country or a text. The model's name chooses: "qwen-no-money". */
import type { Reply } from './jsonServer.ts';

const refusal = (status: number, message: string, code?: string): Reply => ({
  status,
  body: { error: { code, message } },
});

/** Google puts its errors into a list. */
const listed = ({ status, body }: Reply): Reply => ({ status, body: [body] });

export const REFUSALS: Record<string, Reply> = {
  // HeyPuter/puter#1977
  'gpt-no-money': refusal(
    429,
    'You exceeded your current quota, please check your plan and billing details.',
  ),
  // anthropics/claude-code#66314
  'claude-no-money': refusal(400, 'Your credit balance is too low to access the Anthropic API.'),
  // help.aliyun.com/zh/model-studio/error-code
  'qwen-no-money': refusal(
    400,
    'Access denied, please make sure your account is in good standing.',
    'Arrearage',
  ),
  // APIParkLab/APIPark#394
  'qwen-no-gift': refusal(
    400,
    'The free tier of the model has been exhausted. If you wish to continue access the model on a paid basis, please disable the "use free tier only" mode in the management console.',
  ),
  // volcengine/MineContext#328
  'doubao-no-gift': refusal(
    429,
    'Your account [1] has reached the set inference limit for the [doubao-seed-1-6-flash] model, and the model service has been paused.',
    'SetLimitExceeded',
  ),
  // forum.moonshot.ai/t/api-billing-behaviour/111
  'kimi-no-money': refusal(429, 'Your account 1<ak-1> is suspended, please check your plan'),
  // continuedev/continue#11823
  'glm-no-money': refusal(429, '余额不足或无可用资源包,请充值。', '1113'),
  // can1357/oh-my-pi#9569
  'openrouter-little-money': refusal(
    402,
    'This request requires more credits, or fewer max_tokens. You requested up to 40960 tokens, but can only afford 2104.',
  ),
  // zeeyado/koassistant.koplugin#106
  'groq-free': refusal(
    413,
    'Request too large for model `llama-3.3-70b-versatile` on tokens per minute (TPM): Limit 8000, Requested 41203, please reduce your message size and try again.',
  ),
  // continuedev/continue#10290
  'gemini-wrong-key': listed(refusal(400, 'API key not valid. Please pass a valid API key.')),
  // poenl/gemini-api#4
  'gemini-abroad': listed(refusal(400, 'User location is not supported for the API use.')),
  // home-assistant/core#120072
  'gpt-abroad': refusal(403, 'Country, region, or territory not supported'),
  // xinnan-tech/xiaozhi-esp32-server#1234
  'doubao-not-open': refusal(
    404,
    'Your account 1 has not activated the model doubao-pro-32k. Please activate the model service in the Ark Console.',
    'ModelNotOpen',
  ),
  // camel-ai/owl#432
  'qwen-inspected': refusal(400, 'Input data may contain inappropriate content.', 'data_inspection_failed'),
  // volcengine.com/docs/82379/1299023
  'doubao-inspected': refusal(
    400,
    'The request failed because the input text may contain sensitive information.',
    'SensitiveContentDetected',
  ),
  // platform.kimi.com/docs/api/errors
  'kimi-inspected': refusal(400, 'The request was rejected because it was considered high risk'),
  // MoonshotAI/Kimi-K2#127
  'kimi-busy': refusal(429, 'The engine is currently overloaded, please try again later'),
};
