import { expect, test } from 'vitest';
import { refusal } from '../../fakes/gateway.ts';
import { startBuiltinService } from '../builtin/builtinService.ts';
import { requestsTo, useGateway } from '../builtin/gateway.fixture.ts';
import { findDefaultProvider } from '../db/providers.ts';
import { getDriver } from './providers.ts';

const gateway = useGateway();

test.each([
  ['has forgotten its login', 1, 'Hello from Quorvantile!'],
  ['knows no login', 2, '登录状态过期了'],
])('signs in anew, once, for a gateway that %s', async (_, refusals, outcome) => {
  await startBuiltinService();
  const path = '/v1/chat/completions';
  const chats = () => requestsTo(gateway(), path).length;
  gateway().intercept = (request) =>
    request.path === path && chats() <= refusals ? refusal(401, 'invalid_token') : undefined;
  const content = 'Say "Hello from Quorvantile!" and nothing else.';
  const call = getDriver(findDefaultProvider()!)([{ role: 'user', content }], { model: 'ok' });
  const told = await call.then(({ result }) => result[0]!.value, String);
  expect(told).toContain(outcome);
  expect(chats()).toBe(2);
});
