import { expect, test } from 'vitest';
import { refusal } from '../../../fakes/gateway.ts';
import { openSecret, sealSecret } from '../../base/secrets.ts';
import { startBuiltinService } from '../../builtin/builtinService.ts';
import { passTime, requestsTo, useGateway } from '../../builtin/gateway.fixture.ts';
import { getProvider } from '../../db/providers.ts';
import { writeSetting } from '../../db/settings.ts';
import type { Channel, ChannelMap } from '../../shared/api/desktopApi.ts';
import type { SettingName } from '../../shared/records/settings.ts';
import { CHANNEL_HANDLERS } from './table.ts';

const gateway = useGateway();
/** As a page calls, which may send anything. */
async function call<C extends Channel>(channel: C, ...args: unknown[]): Promise<ReturnType<ChannelMap[C]>> {
  const handler = CHANNEL_HANDLERS[channel] as (...args: unknown[]) => ReturnType<ChannelMap[C]>;
  return handler(...args);
}

test.each([
  'builtin_ai_service',
  'builtin_ai_service_old',
  'builtin_ai_custom_snapshot',
  'tts_config',
  'embedding_api_key',
  'embedding_base_url',
  'with_a_secret',
])('no page can read or replace the setting %s', async (key) => {
  await startBuiltinService();
  writeSetting('with_a_secret' as SettingName, { key: sealSecret('sk-1') });
  await expect(call('settings:getSetting', key)).rejects.toThrow(key);
  await expect(call('settings:setSetting', key, 'x')).rejects.toThrow(key);
});

test("pages see the beginning of the service's token, and saving that keeps the whole", async () => {
  await startBuiltinService();
  const providers = await call('settings:getProviders');
  expect(providers).toHaveLength(1);
  const shown = providers[0]!;
  const token = () => openSecret(getProvider(shown.id)!.api_key);
  const whole = token();
  expect(shown).toMatchObject({
    display_name: 'Quorvantile 内置AI服务',
    api_key: `${whole.slice(0, 6)}****`,
  });
  for (const api_key of [shown.api_key, '']) {
    await call('settings:saveProvider', { ...shown, api_key, temperature: 0.1 });
    expect(token()).toBe(whole);
  }
  const elsewhere = { ...shown, base_url: 'https://a.test' };
  await expect(call('settings:saveProvider', elsewhere)).rejects.toThrow('请重新填写 API Key');
  const { id: _, ...copy } = shown;
  const other = await call('settings:saveProvider', {
    ...copy,
    api_key: 'ab****',
    base_url: 'https://a.test',
  });
  expect(openSecret(other.api_key)).toBe('ab****');
  await call('settings:saveProvider', { ...shown, api_key: 'typed' });
  expect(token()).toBe('typed');

  await call('builtin:setMode', 'custom');
  expect(await call('settings:getProviders')).toEqual([expect.objectContaining({ id: other.id })]);
  expect(await call('builtin:setMode', 'CUSTOM')).toMatchObject({ mode: 'builtin' });
});

test('an order needs a plan, and is paid after a while', async () => {
  for (const plan_id of [0, -1, 2.5, 'x', undefined]) {
    await expect(call('builtin:createOrder', { plan_id })).rejects.toThrow('请先选择一个套餐。');
  }
  expect(gateway().requests).toEqual([]);

  const order = await call('builtin:createOrder', { plan_id: '1' });
  expect(order).toMatchObject({ status: 'created', channel: 'wechat_native', price_yuan: 9.9 });
  const id = order.out_trade_no;
  const status = async () => (await call('builtin:orderStatus', id)).status;
  const syncs = () => requestsTo(gateway(), `/v1/recharge/orders/${encodeURIComponent(id)}/sync`).length;
  expect([await status(), syncs()]).toEqual(['created', 1]);
  passTime(7999);
  expect([await status(), syncs()]).toEqual(['created', 1]);
  passTime(1);
  gateway().intercept = ({ path }) => (path.endsWith('/sync') ? refusal(502, 'upstream_error') : undefined);
  expect([await status(), syncs()]).toEqual(['created', 2]);
  passTime(8000);
  gateway().intercept = () => undefined;
  expect([await status(), syncs()]).toEqual(['paid', 3]);
  expect([await status(), syncs()]).toEqual(['paid', 3]);
  expect(await call('builtin:balance')).toMatchObject({ credits: 1500, plans: [{ name: '体验包' }] });
});
