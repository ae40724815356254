import { builtinStatus, setAiServiceMode } from '../../builtin/builtinService.ts';
import { withBuiltinClient } from '../../builtin/login.ts';
import { builtinOrderStatus } from '../../builtin/orders.ts';
import { checkForUpdate, updateDownloadUrl, updateStatus } from '../../builtin/updateCheck.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { openInBrowser } from '../shell/openWithSystem.ts';
import { requireNumericId } from './arguments.ts';

export const builtinHandlers: ChannelGroup<'builtin' | 'update'> = {
  'builtin:status': builtinStatus,
  'builtin:setMode': (mode) => setAiServiceMode(mode === 'custom' ? 'custom' : 'builtin'),
  'builtin:balance': () => withBuiltinClient((client) => client.balance()),
  'builtin:plans': () => withBuiltinClient((client) => client.plans()),
  'builtin:models': (capability) => withBuiltinClient((client) => client.models(capability)),
  'builtin:voices': () => withBuiltinClient((client) => client.voices()),
  'builtin:usageRecords': (query) => withBuiltinClient((client) => client.records(query ?? {})),
  'builtin:usageSummary': (query) => withBuiltinClient((client) => client.summary(query ?? {})),
  'builtin:createOrder': async ({ channel, plan_id }) => {
    const planId = requireNumericId(plan_id, '请先选择一个套餐。');
    return withBuiltinClient((client) => client.createOrder(channel ?? 'wechat_native', planId));
  },
  'builtin:orderStatus': (orderId) => builtinOrderStatus(String(orderId ?? '')),
  'update:status': updateStatus,
  'update:check': (force) => checkForUpdate(force === true),
  'update:openDownload': async () => {
    const url = updateDownloadUrl();
    if (url !== null) await openInBrowser(url);
    return url !== null;
  },
};
