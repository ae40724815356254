import { expect, test, vi } from 'vitest';
import { refusal } from '../../fakes/gateway.ts';
import type { Reply } from '../../fakes/jsonServer.ts';
import type { BuiltinApiError } from './BuiltinApiError.ts';
import { useGateway } from './gateway.fixture.ts';
import { createBuiltinClient } from './gatewayClient.ts';

const gateway = useGateway();

const failure = (call: Promise<unknown>): Promise<BuiltinApiError> =>
  call.then(
    () => expect.unreachable('the call succeeded'),
    (error) => error,
  );

test('queries hold only what was asked for, in a fixed order', async () => {
  gateway().intercept = () => ({ body: {} });
  const client = createBuiltinClient({ token: 'secret' });
  await client.records({ limit: 30 });
  await client.records({ limit: 5, before_id: 0, since: '', until: null as never, capability: 'llm' });
  await client.models();
  await client.models('embedding');
  await client.order('a/b?c');
  await client.appVersion({ platform: 'macos', arch: 'arm64', version: '1.0.0 beta' });
  expect(await client.voices()).toEqual([]);
  expect(gateway().requests.map(({ path }) => path)).toEqual([
    '/v1/usage/records?limit=30',
    '/v1/usage/records?capability=llm&before_id=0&limit=5',
    '/v1/models',
    '/v1/models?capability=embedding',
    '/v1/recharge/orders/a%2Fb%3Fc',
    '/v1/app/version?platform=macos&arch=arm64&version=1.0.0%20beta',
    '/v1/tts/voices',
  ]);
  const authorized = gateway().requests.filter(({ headers }) => headers.authorization === 'Bearer secret');
  expect(authorized).toHaveLength(6);
  expect(gateway().requests[0]!.headers).toMatchObject({
    'x-client-version': expect.stringMatching(/^\d+\.\d+\.\d+/),
    'x-client-platform': process.platform,
  });
});

test.each<[string, Reply, Partial<BuiltinApiError>]>([
  [
    'its own words',
    refusal(402, 'no_money', '钱包空了'),
    { code: 'no_money', userMessage: '钱包空了', needsPlan: true },
  ],
  [
    'words outside an error object',
    { status: 400, body: { code: 7, message: '不行' } },
    { code: '7', message: '不行' },
  ],
  [
    'no body',
    { status: 402, body: undefined },
    { code: 'insufficient_credits', message: 'Credits 用完了，买个套餐就能继续用。', needsPlan: true },
  ],
  ['an unknown login', refusal(401, 'expired'), { code: 'invalid_token', needsLogin: true }],
  [
    'too many calls',
    refusal(429, ''),
    { isCapped: true, message: '这一时段的 Credits 已用完，到点自动恢复。' },
  ],
  [
    'a code alone',
    refusal(403, 'user_blocked'),
    { code: 'user_blocked', userMessage: '内置AI服务请求失败（403），请稍后重试。', isNetwork: false },
  ],
])('a refusal with %s tells the user what to do', async (_, reply, expected) => {
  gateway().intercept = () => reply;
  expect(await failure(createBuiltinClient().plans())).toMatchObject({ status: reply.status, ...expected });
});

test('a refusal that quotes the token is told without it', async () => {
  gateway().intercept = () => refusal(401, 'expired', '登录 secret-token 已过期');
  expect(await failure(createBuiltinClient({ token: 'secret-token' }).plans())).toMatchObject({
    message: '登录 *** 已过期',
  });
});

test('no answer, no sense and no gateway are told apart', async () => {
  const silent = { status: 0, isNetwork: true };
  gateway().intercept = () => new Promise(() => {});
  expect(await failure(createBuiltinClient({ timeoutMs: 50 }).plans())).toMatchObject({
    ...silent,
    message: '内置AI服务没有响应，请稍后重试。',
  });
  const unreachable = { ...silent, message: '连不上内置AI服务，请检查网络；这一页会自己再试。' };
  gateway().intercept = () => ({ body: undefined });
  expect(await failure(createBuiltinClient().plans())).toMatchObject(unreachable);
  vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', 'http://127.0.0.1:1');
  expect(await failure(createBuiltinClient().plans())).toMatchObject(unreachable);
  vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', ' / ');
  expect(await failure(createBuiltinClient().plans())).toMatchObject({
    ...silent,
    message: '还没有内置AI服务地址。',
  });
});
