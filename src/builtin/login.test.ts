import { expect, test, vi } from 'vitest';
import { refusal } from '../../fakes/gateway.ts';
import { openSecret } from '../base/secrets.ts';
import { readSetting, readSettingText, writeSetting, writeSettingText } from '../db/settings.ts';
import { getEmbeddingConfig, saveEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { hasBuiltinAccount, loadBuiltinState, updateBuiltinAccount } from './account.ts';
import { LOGIN_MESSAGE_PREFIX } from './accountKey.ts';
import { passTime, replyTo, requestsTo, useGateway } from './gateway.fixture.ts';
import {
  builtinTokenForTts,
  ensureBuiltinLogin,
  refreshEmbeddingTokenForBuiltin,
  withBuiltinClient,
} from './login.ts';
import { builtinApiBase } from './serviceAddress.ts';

const gateway = useGateway();
const logins = () => requestsTo(gateway(), '/v1/auth/token').length;

test('an empty user folder gets an account of its own, whose secrets are stored sealed', async () => {
  const account = await ensureBuiltinLogin();
  expect(requestsTo(gateway(), '/v1/auth/token')[0]!.body).toEqual({
    address: account.address,
    challenge: expect.any(String),
    signature: expect.stringMatching(/^0x[0-9a-f]{128}1[bc]$/),
  });
  expect(openSecret(account.token)).toContain(account.address);
  expect(readSettingText('builtin_ai_service')).not.toContain(openSecret(account.private_key).slice(2));
  expect(loadBuiltinState()).toEqual(account);
});

test('a gateway that asks for another signature gets none', async () => {
  const message = `${LOGIN_MESSAGE_PREFIX}|0x7E5F4552091A69125d5DfCb7b8C2659029395Bdf|1`;
  gateway().intercept = replyTo('/v1/auth/challenge', { body: { challenge: 'c', message } });
  await expect(ensureBuiltinLogin()).rejects.toThrow('登录消息与本机的账户对不上');
  expect(logins()).toBe(0);
});

test('a token is used until its last hour', async () => {
  const { token_expires_at } = await ensureBuiltinLogin();
  vi.setSystemTime((token_expires_at! - 3601) * 1000);
  await ensureBuiltinLogin();
  expect(logins()).toBe(1);
  passTime(1000);
  await ensureBuiltinLogin();
  expect(logins()).toBe(2);
});

test('a token that the gateway no longer knows is replaced once, and only then', async () => {
  const balance = () => withBuiltinClient((client) => client.balance());
  await balance();
  gateway().intercept = replyTo('/v1/balance', refusal(402, 'insufficient_credits'));
  await expect(balance()).rejects.toThrow('Credits 用完了');
  expect(logins()).toBe(1);

  const refused = openSecret(loadBuiltinState().token);
  gateway().intercept = ({ headers }) =>
    headers.authorization === `Bearer ${refused}` ? refusal(401, 'invalid_token') : undefined;
  expect(await balance()).toMatchObject({ credits: 500 });
  expect(logins()).toBe(2);

  gateway().intercept = replyTo('/v1/balance', refusal(401, 'invalid_token'));
  await expect(balance()).rejects.toThrow('登录状态过期了');
  expect(logins()).toBe(3);
});

test.each([
  ['an hour before the end', 7200, 3600],
  ['a minute later at the earliest', 1800, 60],
  // Longer than a timer can run.
  ['after weeks', 26 * 86_400, 26 * 86_400 - 3600],
])('the token is renewed in time: %s', async (_, expires_in, renewedAfter) => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: Date.now() });
  const answer = { token: 'short', expires_in, credits: 0, is_new: false };
  gateway().intercept = replyTo('/v1/auth/token', { body: answer });
  await ensureBuiltinLogin();
  await vi.advanceTimersByTimeAsync((renewedAfter - 1) * 1000);
  expect(logins()).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  await eventually(() => expect(logins()).toBe(2));
});

test('a token that ran out while the computer slept is renewed soon after', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: Date.now() });
  const { token_expires_at } = await ensureBuiltinLogin();
  vi.setSystemTime(token_expires_at! * 1000);
  await vi.advanceTimersByTimeAsync(600_000);
  await eventually(() => expect(logins()).toBe(2));
});

test('a record that names no account is replaced, and kept', async () => {
  const { address } = await ensureBuiltinLogin();
  const damaged = { ...(readSetting('builtin_ai_service') as object), address: address.slice(0, -1) };
  for (const text of [JSON.stringify(damaged), '{"private_key": "0x1']) {
    writeSettingText('builtin_ai_service', text);
    expect(hasBuiltinAccount()).toBe(false);
    await builtinTokenForTts(true);
    expect(readSettingText('builtin_ai_service_old')).toBe(text);
    expect(loadBuiltinState().address).not.toBe(address);
  }
});

test('secrets that an earlier version left in the clear are sealed when they are met', async () => {
  const { private_key } = await ensureBuiltinLogin();
  const plain = openSecret(private_key);
  writeSetting('builtin_ai_service', {
    ...loadBuiltinState(),
    private_key: plain,
    token: '',
    provider_id: '7',
  });
  expect(loadBuiltinState().provider_id).toBe(7);
  expect(readSettingText('builtin_ai_service')).not.toContain(plain);
  expect(openSecret(loadBuiltinState().private_key)).toBe(plain);
});

test('a login renews the key of embeddings that are on the service, and no other one', async () => {
  const elsewhere = { baseUrl: 'https://embeddings.test/v1', apiKey: 'own key', model: 'm' };
  saveEmbeddingConfig(elsewhere);
  expect(await refreshEmbeddingTokenForBuiltin()).toBeNull();
  expect(gateway().requests).toEqual([]);
  await ensureBuiltinLogin();
  expect(getEmbeddingConfig()).toEqual(elsewhere);

  saveEmbeddingConfig({ ...elsewhere, baseUrl: builtinApiBase() });
  const token = await refreshEmbeddingTokenForBuiltin();
  expect(token).toBe(openSecret(loadBuiltinState().token));
  expect(getEmbeddingConfig()).toEqual({ baseUrl: builtinApiBase(), apiKey: token, model: 'm' });
});

test('a wait changes only what it is about', async () => {
  await ensureBuiltinLogin();
  gateway().intercept = ({ path }) => {
    if (path === '/v1/auth/token') updateBuiltinAccount({ provider_id: 5 });
    return undefined;
  };
  await builtinTokenForTts(true);
  expect(loadBuiltinState().provider_id).toBe(5);
});
