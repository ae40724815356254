import type { BuiltinOrder } from '../shared/records/builtin.ts';
import { withBuiltinClient } from './login.ts';

const ORDER_SYNC_INTERVAL_MS = 8000;

/** When the gateway was last asked to look for the payment of a waiting order. */
const syncTimes = new Map<string, number>();

/** Pages ask every few seconds; the payment service is asked less often. */
export function builtinOrderStatus(orderId: string): Promise<BuiltinOrder> {
  return withBuiltinClient(async (client) => {
    const order = await client.order(orderId);
    if (order.status !== 'created') {
      syncTimes.delete(orderId);
      return order;
    }
    const now = Date.now();
    if (now - (syncTimes.get(orderId) ?? 0) < ORDER_SYNC_INTERVAL_MS) return order;
    syncTimes.set(orderId, now);
    return client.syncOrder(orderId).catch(() => order);
  });
}
