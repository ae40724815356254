/** Buying a plan: one order at a time, which a phone pays by its QR code while the page asks how it stands. */
import { createSignal, onCleanup, onMount } from 'solid-js';
import type { BuiltinOrder, BuiltinPlan, PaymentChannel } from '../../../shared/records/builtin.ts';
import { cleanChannelError } from '../../ui/text.ts';
import { paymentChannelLabel } from './labels.ts';

const ORDER_POLL_MS = 2500;

interface Message {
  ok: boolean;
  text: string;
}

export function createTopUp(onPaid: () => void) {
  const [plans, setPlans] = createSignal<BuiltinPlan[]>([]);
  const [planId, setPlanId] = createSignal<number>();
  const [channel, setChannel] = createSignal<PaymentChannel>('wechat_native');
  const [order, setOrder] = createSignal<BuiltinOrder>();
  const [paid, setPaid] = createSignal(false);
  const [busy, setBusy] = createSignal(false);
  const [message, setMessage] = createSignal<Message>();
  let pollTimer: ReturnType<typeof setInterval> | undefined;
  let removed = false;

  const tell = (ok: boolean, text: string) => setMessage({ ok, text });
  const stopPolling = () => clearInterval(pollTimer);
  /** Whatever is still on its way for the old order no longer counts: its code would charge for the wrong plan. */
  const dropOrder = () => {
    stopPolling();
    setOrder(undefined);
    setPaid(false);
    setMessage(undefined);
  };

  onMount(async () => {
    try {
      const { items } = await desktopAPI.builtin.plans();
      setPlans(items);
      setPlanId(items[0]?.id);
    } catch (error) {
      tell(false, `套餐清单没拿到：${cleanChannelError(error)}`);
    }
  });
  onCleanup(() => {
    removed = true;
    stopPolling();
  });

  const choosePlan = (id: number) => {
    if (id === planId()) return;
    setPlanId(id);
    dropOrder();
  };
  const chooseChannel = (next: PaymentChannel) => {
    setChannel(next);
    dropOrder();
  };

  const createOrder = async () => {
    if (busy()) return;
    const request = { channel: channel(), plan_id: planId() };
    const { plan_id } = request;
    if (plan_id === undefined) return tell(false, '先在上面点选一个套餐。');
    // The code before it may turn out to be paid meanwhile: nobody must pay twice.
    const isWanted = () => !removed && !paid() && request.channel === channel() && plan_id === planId();

    setBusy(true);
    setMessage(undefined);
    setPaid(false);
    stopPolling();
    try {
      const created = await desktopAPI.builtin.createOrder({ channel: request.channel, plan_id });
      if (isWanted()) {
        setOrder(created);
        const { price_yuan, credits } = created;
        const phone = `用手机${paymentChannelLabel(created.channel)}扫下面的二维码`;
        tell(true, `${phone}，付 ${price_yuan} 元，到账 ${credits} Credits。`);
        pollTimer = setInterval(checkOrder, ORDER_POLL_MS);
      }
    } catch (error) {
      if (isWanted()) {
        setOrder(undefined);
        tell(false, `下单没成功：${cleanChannelError(error)}`);
      }
    }
    setBusy(false);
  };

  const checkOrder = async () => {
    const asked = order()?.out_trade_no;
    if (asked === undefined) return;
    try {
      const answer = await desktopAPI.builtin.orderStatus(asked);
      if (!removed && !paid() && order()?.out_trade_no === asked) take(answer);
    } catch (error) {
      console.warn('套餐订单状态查询失败:', error);
    }
  };
  const checkNow = async () => {
    setBusy(true);
    await checkOrder();
    setBusy(false);
  };

  function take(answer: BuiltinOrder): void {
    if (answer.status === 'created') return;
    stopPolling();
    if (answer.status === 'paid') {
      setPaid(true);
      tell(true, `已到账 ${answer.credits} Credits，可以接着上课了。`);
      onPaid();
    } else {
      setOrder(undefined);
      tell(false, '这一单已经过期了，再点一次「生成付款二维码」即可再来一张。');
    }
  }

  return {
    plans,
    planId,
    channel,
    order,
    paid,
    busy,
    message,
    choosePlan,
    chooseChannel,
    createOrder,
    checkNow,
  };
}
