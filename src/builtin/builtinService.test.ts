import { expect, test, vi } from 'vitest';
import { refusal } from '../../fakes/gateway.ts';
import { openSecret } from '../base/secrets.ts';
import {
  deleteProvider,
  findDefaultProvider,
  insertProvider,
  listProviders,
  setDefaultProvider,
} from '../db/providers.ts';
import { readSetting } from '../db/settings.ts';
import { getEmbeddingConfig, saveEmbeddingConfig } from '../endpoints/embeddingSettings.ts';
import { readTtsConfig, setTtsProviderAndEnabled } from '../endpoints/ttsSettings.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { loadBuiltinState } from './account.ts';
import { builtinStatus, setAiServiceMode, startBuiltinService } from './builtinService.ts';
import { passTime, replyTo, requestsTo, useGateway } from './gateway.fixture.ts';
import { DEFAULT_BUILTIN_EMBED_MODEL } from './installation.ts';
import { builtinProviderId } from './providerRow.ts';

const gateway = useGateway();
const logins = () => requestsTo(gateway(), '/v1/auth/challenge').length;

const addProvider = (display_name: string, is_default = false) =>
  insertProvider({ display_name, provider_type: 'custom', api_key: '', model_id: 'm', is_default });

const embedding = (apiKey: string) => ({ baseUrl: 'https://embeddings.test/v1', apiKey, model: 'own-embed' });

/** Who does the work now. */
function setup() {
  const { provider, enabled } = readTtsConfig();
  return {
    chat: findDefaultProvider()?.display_name,
    embedding: getEmbeddingConfig(),
    speech: [provider, enabled],
  };
}

const onService = (model: string) => ({
  chat: 'Quorvantile 内置AI服务',
  embedding: { baseUrl: `${gateway().url}/v1`, apiKey: openSecret(loadBuiltinState().token), model },
  speech: ['builtin', true],
});

test('a new installation is connected by itself', async () => {
  await startBuiltinService();
  expect(setup()).toEqual(onService('fake-embed'));
  expect(findDefaultProvider()).toMatchObject({ provider_type: 'custom', model_id: 'ok', max_tokens: 40960 });
  expect(await builtinStatus()).toMatchObject({
    mode: 'builtin',
    signed_in: true,
    provider_installed: true,
    is_default: true,
    tts_enabled: true,
    embedding_enabled: true,
    credits: 500,
    windows: { hour: { used: 0 }, '4h': {}, day: {} },
    plans: [],
    balance_error: null,
    identity_note: null,
    reachable: true,
  });
  expect(logins()).toBe(1);

  addProvider('甲');
  addProvider('乙');
  expect(await setAiServiceMode('custom')).toMatchObject({
    mode: 'custom',
    signed_in: true,
    is_default: false,
  });
  expect(setup()).toEqual({ chat: '乙', embedding: null, speech: [null, false] });
});

test('every way back from the built-in mode leads to what the user had last', async () => {
  await startBuiltinService();
  const own = addProvider('甲');
  addProvider('乙');
  await setAiServiceMode('custom');
  setDefaultProvider(own.id);
  setTtsProviderAndEnabled('volcano', true);
  for (const key of ['K1', 'K2']) {
    saveEmbeddingConfig(embedding(key));
    // Chosen once more, as on a second device.
    await setAiServiceMode('custom');
    await setAiServiceMode('builtin');
    expect(setup()).toEqual(onService('fake-embed'));
    await setAiServiceMode('custom');
    expect(setup()).toEqual({ chat: '甲', embedding: embedding(key), speech: ['volcano', true] });
  }
  await setAiServiceMode('builtin');
  deleteProvider(own.id);
  await setAiServiceMode('custom');
  expect(setup().chat).toBe('乙');
});

test('a restart keeps speech off and the embedding model as it was', async () => {
  await startBuiltinService();
  setTtsProviderAndEnabled('builtin', false);
  for (const reply of [refusal(503, 'upstream_error'), { body: { items: [] } }]) {
    gateway().intercept = replyTo('/v1/models', reply);
    await startBuiltinService();
    expect(setup()).toEqual({ ...onService('fake-embed'), speech: ['builtin', false] });
    expect(findDefaultProvider()!.model_id).toBe('ok');
  }
});

test('a gateway without models still gets its place', async () => {
  gateway().intercept = replyTo('/v1/models', { body: { items: [] } });
  await startBuiltinService();
  expect(setup()).toEqual(onService(DEFAULT_BUILTIN_EMBED_MODEL));
  expect(findDefaultProvider()!.model_id).toBe('');
});

test('a slow connection does not undo the choice that the user has made since', async () => {
  await setAiServiceMode('custom');
  addProvider('甲', true);
  saveEmbeddingConfig(embedding('K1'));
  const own = setup();

  let goOn = () => {};
  const wait = new Promise<undefined>((resolve) => {
    goOn = () => resolve(undefined);
  });
  gateway().intercept = ({ path }) => (path.startsWith('/v1/models') ? wait : undefined);
  const connecting = [setAiServiceMode('builtin'), startBuiltinService()];
  await eventually(() => expect(requestsTo(gateway(), '/v1/models')).toHaveLength(4));
  await setAiServiceMode('custom');
  goOn();
  await Promise.all(connecting);
  expect(setup()).toEqual(own);
  expect(builtinProviderId()).toBeNull();
});

test('two connections at once make one provider, and a deleted one comes back', async () => {
  await Promise.all([startBuiltinService(), builtinStatus()]);
  expect(listProviders()).toHaveLength(1);
  deleteProvider(builtinProviderId()!);
  passTime(15_000);
  expect(await builtinStatus()).toMatchObject({ provider_installed: true, is_default: true });
});

test('without a connection the mode is kept and the page is told, and the gateway is left in peace', async () => {
  await setAiServiceMode('custom');
  addProvider('甲', true);
  const offline = refusal(503, '', '正在维护');
  gateway().intercept = () => offline;
  const status = { mode: 'builtin', signed_in: false, provider_installed: false, credits: null, plans: [] };
  expect(await setAiServiceMode('builtin')).toMatchObject({ ...status, identity_note: '正在维护' });
  expect(logins()).toBe(2);
  passTime(14_999);
  expect(await builtinStatus()).toMatchObject({
    ...status,
    identity_note: '内置AI服务还没连上，正在自动重试；也可以退出重开 Quorvantile。',
  });
  expect(logins()).toBe(2);
  expect(setup().chat).toBe('甲');
  passTime(1);
  gateway().intercept = () => undefined;
  expect(await builtinStatus()).toMatchObject({ signed_in: true, is_default: true, identity_note: null });
});

test('a balance that is refused or missing is explained', async () => {
  await startBuiltinService();
  gateway().intercept = replyTo('/v1/balance', refusal(403, 'user_blocked', '已停用'));
  expect(await builtinStatus()).toMatchObject({ credits: null, balance_error: '已停用', reachable: true });
  vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', 'http://127.0.0.1:1');
  await setAiServiceMode('custom');
  expect(await builtinStatus()).toMatchObject({
    balance_error: '连不上内置AI服务，请检查网络；这一页会自己再试。',
    reachable: false,
  });
});

test('without the address of a gateway nothing is on the service', async () => {
  await startBuiltinService();
  vi.stubEnv('QUORVANTILE_BUILTIN_SERVICE_URL', '');
  saveEmbeddingConfig({ ...embedding('K'), baseUrl: '/v1' });
  const before = setup();
  for (let i = 0; i < 2; i++) {
    expect(await builtinStatus()).toMatchObject({
      signed_in: false,
      embedding_enabled: false,
      identity_note: '还没有内置AI服务地址。',
    });
  }
  await startBuiltinService();
  expect(setup()).toEqual(before);
});

test('in the custom mode a start takes the default away from the service, and still signs in', async () => {
  await startBuiltinService();
  const builtin = findDefaultProvider()!;
  await setAiServiceMode('custom');
  setDefaultProvider(builtin.id);
  await startBuiltinService();
  expect(findDefaultProvider()).toEqual(builtin);
  addProvider('甲');
  addProvider('乙');
  await startBuiltinService();
  expect(setup().chat).toBe('乙');
  expect(readSetting('ai_service_mode')).toBe('custom');
  expect(logins()).toBe(1);
});
