import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { getDatabase } from '../db/index.ts';
import type { ProviderInput } from '../shared/records/provider.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { getDriver, testProvider } from './providers.ts';

let engine: Engine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.close());
beforeEach(() => {
  engine.model.requests.length = 0;
});

const input = (model_id: string, changes: Partial<ProviderInput> = {}): ProviderInput => ({
  display_name: '',
  provider_type: 'custom',
  api_key: 'plain-key',
  base_url: `${engine.model.url}/v1/`,
  model_id,
  temperature: 0.7,
  ...changes,
});

test('the connection test sends one greeting with nothing else, and logs no call', async () => {
  expect(await testProvider(input('ok'))).toEqual({ success: true, result: 'Hello from Quorvantile!' });
  expect(engine.model.requests).toEqual([
    {
      method: 'POST',
      path: '/v1/chat/completions',
      headers: expect.objectContaining({ authorization: 'Bearer plain-key' }),
      body: {
        model: 'ok',
        messages: [
          { role: 'system', content: 'You are a helpful assistant.' },
          { role: 'user', content: 'Say "Hello from Quorvantile!" and nothing else.' },
        ],
      },
    },
  ]);
  expect(getDatabase().prepare('SELECT count(*) FROM llm_logs').pluck().get()).toBe(0);
});

test.each([
  [
    'a refusal, in the service’s words',
    () => input('refuse-503'),
    '服务暂时不可用，请稍后再试（HTTP 503）',
    1,
  ],
  [
    'a refusal that quotes the key, without it',
    () => input('refuse-401'),
    '密钥不对：Bearer ***（HTTP 401）',
    1,
  ],
  [
    'a key that no request can carry, without it',
    () => input('ok', { api_key: 'sk-12\n345678' }),
    'API Key 里混进了中文或换行，请在设置中重新填写',
    0,
  ],
  ['no address', () => input('ok', { base_url: ' ' }), /没有填写服务地址/, 0],
  ['nobody there', () => input('ok', { base_url: 'http://127.0.0.1:48/v1' }), /连不上.*ECONNREFUSED/, 0],
  ['a wrong address', () => input('ok', { base_url: `${engine.model.url}/x` }), /404/, 1],
])('tells what went wrong after one request: %s', async (_, provider, error, requests) => {
  expect(await testProvider(provider())).toEqual({
    success: false,
    error: typeof error === 'string' ? error : expect.stringMatching(error),
  });
  expect(engine.model.requests).toHaveLength(requests);
});

test('a relay that puts its refusal into an ordinary reply does not get the key into it', async () => {
  engine.model.answer = () => '{"reply": "invalid key test-key"}';
  const schema = { type: 'object', required: ['reply'] };
  const reply = await getDriver(engine.provider('ok'))([], { model: 'ok', result_schema: schema });
  expect(reply.result).toEqual([{ value: { reply: 'invalid key ***' } }]);
});

test('a schema that no message quotes travels in a system message of its own', async () => {
  const driver = getDriver(engine.provider('ok'));
  const schema = { type: 'object', required: ['answer'] };
  const system = { role: 'system' as const, content: '规则' };
  const quoted = { role: 'user' as const, content: JSON.stringify(schema, null, 2) };
  engine.model.answer = () => '{"answer": "好"}';

  const reply = await driver([system, { role: 'user', content: '问' }], {
    model: 'ok',
    result_schema: schema,
  });
  await driver([system, quoted], { model: 'ok', result_schema: schema });

  expect(reply.result).toEqual([{ value: { answer: '好' } }]);
  expect(reply.token_usage).toMatchObject({ prompt: expect.any(Number), result: 15, prompt_cached: 0 });
  const [bare, complete] = engine.model.requests.map((request) => request.body.messages);
  expect(bare!.map((message) => message.role)).toEqual(['system', 'system', 'user']);
  expect(bare![1]!.content).toContain(quoted.content);
  expect(complete).toEqual([system, quoted]);
});

test('an Anthropic service gets one system text, a first word from the user, and limits within its range', async () => {
  const driver = getDriver({
    ...engine.provider('ok'),
    provider_type: 'anthropic',
    base_url: engine.model.url,
    max_tokens: 900,
  });
  engine.model.answer = () => '你好';
  const messages = [
    { role: 'system' as const, content: '甲' },
    { role: 'system' as const, content: '乙' },
    { role: 'assistant' as const, content: '上次讲到这里。' },
  ];
  const reply = await driver(messages, { model: 'ok' });
  await driver(messages, { model: 'ok', model_options: { max_tokens: 50, temperature: 1.5 } });

  expect(reply.result).toEqual([{ value: '你好' }]);
  expect(reply.token_usage.total).toBe(reply.token_usage.prompt! + 2);
  const [raw, editor] = engine.model.requests;
  expect(raw).toMatchObject({ path: '/v1/messages', headers: { 'x-api-key': 'test-key' } });
  expect(raw!.body).toEqual({
    model: 'ok',
    system: '甲\n\n乙',
    messages: [{ role: 'user', content: expect.any(String) }, messages[2]],
    max_tokens: 900,
  });
  expect(editor!.body).toMatchObject({ max_tokens: 50, temperature: 1 });
});
