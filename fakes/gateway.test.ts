import { afterAll, beforeAll, expect, test } from 'vitest';
import { generateBuiltinAccount, signLoginMessage } from '../src/builtin/accountKey.ts';
import { type FakeGateway, startGateway } from './gateway.ts';

let gateway: FakeGateway;
beforeAll(async () => {
  gateway = await startGateway();
});
afterAll(() => gateway.close());

async function ask(path: string, body?: object, token?: unknown): Promise<Record<string, unknown>> {
  const response = await fetch(gateway.url + path, {
    method: body ? 'POST' : 'GET',
    headers: token ? { authorization: `Bearer ${token}` } : {},
    body: body && JSON.stringify(body),
  });
  return { status: response.status, ...((await response.json()) as object) };
}

async function login(address: string, privateKey: string, signedAddress = address) {
  const { challenge, message } = await ask('/v1/auth/challenge', { address });
  const signed = (message as string).replace(address, signedAddress);
  return ask('/v1/auth/token', { address, challenge, signature: signLoginMessage(privateKey, signed) });
}

test('only the owner of an account gets a token, and pays for what it uses', async () => {
  const [owner, thief] = [generateBuiltinAccount(), generateBuiltinAccount()];
  expect(await login(owner.address, thief.privateKey, thief.address)).toMatchObject({ status: 403 });
  const { token, ...answer } = await login(owner.address, owner.privateKey);
  expect(answer).toMatchObject({ status: 200, credits: 500, is_new: true });

  const chat = { model: 'prose', messages: [{ role: 'user', content: '# 输入\n\n主题：水' }] };
  expect(await ask('/v1/chat/completions', chat)).toMatchObject({ status: 401 });
  for (let i = 0; i < 3; i++) {
    expect(await ask('/v1/chat/completions', chat, token)).toMatchObject({
      status: 200,
      choices: [{}],
    });
  }
  expect(await ask('/v1/balance', undefined, token)).toMatchObject({
    credits: 470,
    windows: { hour: { used: 30 }, day: { used: 30 } },
  });
  const records = (query: string) => ask(`/v1/usage/records?limit=2${query}`, undefined, token);
  expect(await records('')).toMatchObject({ items: [{ id: 3 }, { id: 2 }], next_before_id: 2 });
  expect(await records('&before_id=2')).toMatchObject({ items: [{ id: 1 }], next_before_id: null });
});
