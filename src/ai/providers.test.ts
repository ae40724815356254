/*
 * Runs the drivers and the connection test against a local HTTP server that plays the model, so
 * the assertions see the requests as they were sent. The engine starts once for the file, its
 * `model` records requests, and tests steer its replies through `answer` and `intercept`. The
 * recorded requests are emptied before each test, but the hooks leave `answer` and `intercept` as
 * they are. A test that depends on a particular reply therefore sets it first.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getDatabase } from '../db/index.ts';
import type { ProviderInput } from '../shared/records/provider.ts';
import { serviceAddress } from './driver.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { getDriver, testProvider } from './providers.ts';

let engine: Engine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.close());
beforeEach(() => {
  // Emptied in place, so that the engine and the tests go on sharing the same array.
  engine.model.requests.length = 0;
});

/**
 * The model id selects how the server behaves, for example `ok`, `empty` or `refuse-503`. The
 * address ends in a slash on purpose: the path of the request must still come out as
 * `/v1/chat/completions`, without a double slash.
 */
const input = (model_id: string, changes: Partial<ProviderInput> = {}): ProviderInput => ({
  display_name: '',
  provider_type: 'custom',
  api_key: 'plain-key',
  base_url: `${engine.model.url}/v1/`,
  model_id,
  temperature: 0.7,
  ...changes,
});

test('the connection test sends a greeting as the editor sends its tasks, and logs no call', async () => {
  expect(await testProvider(input('ok', { temperature: 0.3, max_tokens: 900 }))).toEqual({
    success: true,
    result: 'Hello from Quorvantile!',
  });
  // `toEqual` on the whole list also proves that one request was enough and that the body has no
  // further fields. The 0.3 and 900 of the form must arrive unchanged.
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
        max_tokens: 900,
        temperature: 0.3,
        stream: true,
        stream_options: { include_usage: true },
      },
    },
  ]);
  // `pluck` makes `get` return the bare count instead of a row object.
  expect(getDatabase().prepare('SELECT count(*) FROM llm_logs').pluck().get()).toBe(0);
});

test.each([
  ['custom', '/v1/chat/completions/'],
  ['custom', '/v1/'],
  ['anthropic', '/v1/messages'],
  ['anthropic', '/v1'],
  ['anthropic', ''],
] as const)('finds the service (%s) at the address that was copied: %s', async (provider_type, path) => {
  // The spaces around the address imitate a careless copy. The paths range from the full endpoint
  // to none at all, and each must lead to the same service.
  const form = input('ok', { provider_type, base_url: ` ${engine.model.url}${path} ` });
  expect(await testProvider(form)).toMatchObject({ success: true });
});

test('reads an address of nothing but slashes without a pause', () => {
  // The slashes stand before a final letter, so none may be trimmed and the address comes back
  // unchanged. A backtracking pattern for trailing slashes would retry from each of the 200,000,
  // about 20 billion steps, which the limit of 1000 ms rules out.
  const base_url = `https://a${'/'.repeat(200_000)}b`;
  expect(serviceAddress({ provider_type: 'custom', base_url })).toBe(base_url);
}, 1000);

// Each row builds its form in a function, because the table is evaluated before `beforeAll` has
// started the engine. The last column is the number of requests that reach the engine: 0 where the
// form fails before sending or the address leads elsewhere, and 1 where the service answered,
// which also shows that the test does not retry.
test.each([
  [
    'a refusal, in the service’s words',
    () => input('refuse-503'),
    '服务出了问题，请稍后再试（HTTP 503：服务暂时不可用，请稍后再试）',
    1,
  ],
  [
    'a refusal that quotes the key, without it',
    () => input('refuse-401'),
    '密钥不对或已经失效，请在设置中重新填写（HTTP 401：密钥不对：Bearer ***）',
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
  [
    'a wrong address',
    () => input('ok', { base_url: `${engine.model.url}/x` }),
    /\/x\/chat.*Base URL.*404/,
    1,
  ],
  ['half an address', () => input('ok', { base_url: 'api.deepseek.com' }), /要以 https:/, 0],
  ['an empty answer', () => input('empty'), /回复是空的/, 1],
  ['an answer without an end', () => input('long'), /没写完就被截断了/, 1],
])('tells what went wrong after one request: %s', async (_, provider, error, requests) => {
  expect(await testProvider(provider())).toEqual({
    success: false,
    error: typeof error === 'string' ? error : expect.stringMatching(error),
  });
  expect(engine.model.requests).toHaveLength(requests);
});

test.each([
  [402, 'insufficient_credits', 'Credits 用完了，买个套餐就能继续用。'],
  [429, 'credits_capped', '这一时段的 Credits 已用完，到点自动恢复。'],
  [403, 'user_blocked', '这个账户已被停用，请联系客服。'],
  [502, 'upstream_error', '官方服务暂时不可用，本次不扣费，可原地重试。'],
])('tells what the built-in service means by %i %s', async (status, code, error) => {
  // Gives the built-in service the engine's address, so that the form's address belongs to that
  // service and its error codes get their own wording.
  vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', engine.model.url);
  engine.model.intercept = () => ({ status, body: { error: { code, message: 'refused' } } });
  expect(await testProvider(input('ok'))).toEqual({ success: false, error });
  // Reset by hand, since no hook does it and the refusal would reach the tests that follow.
  engine.model.intercept = () => undefined;
  vi.unstubAllEnvs();
});

test('no key follows a service that sends its callers on to another one', async () => {
  // The target is the engine, so a client that followed the redirect would leave its request in
  // the engine's record. A 307 keeps method and body. Fetch drops `Authorization` when the origin
  // changes but not a custom header such as `x-api-key`, hence the run with both provider types.
  const location = `${engine.model.url}/v1/messages`;
  const service = createServer((_, response) => void response.writeHead(307, { location }).end());
  await once(service.listen(0, '127.0.0.1'), 'listening');
  const base_url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  for (const provider_type of ['anthropic', 'custom'] as const) {
    expect(await testProvider(input('ok', { provider_type, base_url }))).toMatchObject({ success: false });
  }
  service.close();
  // The whole record is searched as text, so the key would be found in a header, a path or a body.
  expect(JSON.stringify(engine.model.requests)).not.toContain('plain-key');
});

test('a corrected key is used at once', async () => {
  const provider = engine.provider('ok');
  engine.model.answer = () => '好';
  // Both calls share one provider row and differ only in the key. A driver remembered by the
  // provider's id alone would send `wrong` twice.
  for (const api_key of ['wrong', 'right']) await getDriver({ ...provider, api_key })([], { model: 'ok' });
  const keys = engine.model.requests.map(({ headers }) => headers.authorization);
  expect(keys).toEqual(['Bearer wrong', 'Bearer right']);
});

test('a relay that puts its refusal into an ordinary reply does not get the key into it', async () => {
  engine.model.answer = () => '{"reply": "invalid key test-key"}';
  const schema = { type: 'object', required: ['reply'] };
  const reply = await getDriver(engine.provider('ok'))([], { model: 'ok', result_schema: schema });
  // The key is masked inside the parsed value too, not only in error messages.
  expect(reply.result).toEqual([{ value: { reply: 'invalid key ***' } }]);
});

test('a schema that no message quotes travels in the system message', async () => {
  const driver = getDriver(engine.provider('ok'));
  const schema = { type: 'object', required: ['answer'] };
  const system = { role: 'system' as const, content: '规则' };
  // The indentation of 2 matters: this is the exact text that counts as a quoted schema, and the
  // same text is expected in the system message of the other call.
  const quoted = { role: 'user' as const, content: JSON.stringify(schema, null, 2) };
  engine.model.answer = () => '{"answer": "好"}';

  const reply = await driver([system, { role: 'user', content: '问' }], {
    model: 'ok',
    result_schema: schema,
  });
  await driver([system, quoted], { model: 'ok', result_schema: schema });

  expect(reply.result).toEqual([{ value: { answer: '好' } }]);
  // The 15 equals the number of characters in the answer `{"answer": "好"}`.
  expect(reply.token_usage).toMatchObject({ prompt: expect.any(Number), result: 15, prompt_cached: 0 });
  const [bare, complete] = engine.model.requests.map((request) => request.body.messages);
  expect(bare!.map((message) => message.role)).toEqual(['system', 'user']);
  expect(bare![0]!.content).toMatch(/^规则\n/);
  expect(bare![0]!.content).toContain(quoted.content);
  // Where a message already quotes the schema, the messages go out unchanged, so the model does
  // not read it twice.
  expect(complete).toEqual([system, quoted]);
});

test('an Anthropic service gets its own form, a first and a last word from the user, and limits within its range', async () => {
  const driver = getDriver({
    ...engine.provider('ok'),
    provider_type: 'anthropic',
    base_url: engine.model.url,
    max_tokens: 900,
  });
  engine.model.answer = () => '你好';
  // The list has no user message at all. The system text moves into its own field, and the
  // assistant's words need a user message on either side.
  const messages = [
    { role: 'system' as const, content: '甲' },
    { role: 'assistant' as const, content: '上次讲到这里。' },
  ];
  await driver(messages, { model: 'ok' });
  await driver(messages, { model: 'ok', model_options: { max_tokens: 50, temperature: 1.5 } });

  const [raw, editor] = engine.model.requests;
  expect(raw).toMatchObject({ path: '/v1/messages', headers: { 'x-api-key': 'test-key' } });
  expect(raw!.body).toEqual({
    model: 'ok',
    system: [{ type: 'text', text: '甲' }],
    messages: [
      { role: 'user', content: expect.any(String) },
      messages[1],
      { role: 'user', content: expect.any(String) },
    ],
    max_tokens: 900,
    stream: true,
  });
  // The options of the call win over the provider's 900, and 1.5 is cut to 1, the highest
  // temperature that Anthropic accepts.
  expect(editor!.body).toMatchObject({ max_tokens: 50, temperature: 1 });
});

test('Claude reads the long system texts from its cache when they come again, and the log counts them', async () => {
  const driver = getDriver({
    ...engine.provider('ok'),
    provider_type: 'anthropic',
    base_url: engine.model.url,
  });
  engine.model.answer = () => '好';
  // Five texts of 2 × 1000 characters make 10,000, the count that the cached part of the second
  // call must exceed. Anthropic allows four cache marks in a request, so five texts cannot each
  // have one.
  const rules = ['规则', '教材', '教案', '导图', '记忆'].map((name) => name.repeat(1000));
  const ask = async (question: string) => {
    // The last system text changes with the question. It has to come after the rules, because a
    // cache matches only an unchanged beginning.
    const system = [...rules, `现在是${question}`].map((content) => ({ role: 'system' as const, content }));
    return (await driver([...system, { role: 'user', content: question }], { model: 'ok' })).token_usage;
  };
  const first = await ask('第一问');
  const second = await ask('第二问');
  expect(first).toMatchObject({ prompt: expect.any(Number), prompt_cached: 0 });
  // Both questions have the same length, so equal totals show that `prompt` includes the cached
  // part instead of shrinking by it.
  expect(second.prompt).toBe(first.prompt);
  expect(second.prompt_cached).toBeGreaterThan(10_000);
  // The answer is a single character, which accounts for the 1.
  expect(second.total).toBe(second.prompt! + 1);
});
