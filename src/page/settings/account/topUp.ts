/** Buying a plan: one order at a time, which a phone pays by its QR code while the page asks how it stands. */
import { createSignal, onCleanup } from 'solid-js';
import type { BuiltinOrder, PaymentChannel } from '../../../shared/records/builtin.ts';
import { createActions } from '../../ui/actions.ts';
import { createHostData } from '../../ui/hostData.ts';
import { usePoll } from '../../ui/poll.ts';
import { paymentChannelLabel } from './labels.ts';

const ORDER_POLL_MS = 2500;

interface Message {
  ok: boolean;
  text: string;
}

export function createTopUp(onPaid: () => void) {
  const plans = createHostData('plans', () => desktopAPI.builtin.plans(), {
    say: (reason) => `套餐清单没拿到：${reason}`,
  });
  const [chosenPlan, setChosenPlan] = createSignal<number>();
  // Until the user picks one, the first plan in the list counts as chosen; with no list or an
  // empty one this is undefined.
  const planId = () => chosenPlan() ?? plans()?.items[0]?.id;
  const [channel, setChannel] = createSignal<PaymentChannel>('wechat_native');
  const [order, setOrder] = createSignal<BuiltinOrder>();
  const [paid, setPaid] = createSignal(false);
  const [message, setMessage] = createSignal<Message>();
  const orders = createActions();
  // Disposing the owner does not cancel calls that are already open, so their continuations look
  // at this flag before they touch any state.
  let removed = false;
  onCleanup(() => {
    removed = true;
  });

  const tell = (ok: boolean, text: string) => setMessage({ ok, text });
  /** Whatever is still on its way for the old order no longer counts: its code would charge for the wrong plan. */
  const dropOrder = () => {
    setOrder(undefined);
    setPaid(false);
    setMessage(undefined);
  };

  const choosePlan = (id: number) => {
    // Clicking the current plan again keeps its order and its code. This also holds for the first
    // plan while it is chosen only by default.
    if (id === planId()) return;
    setChosenPlan(id);
    dropOrder();
  };
  const chooseChannel = (next: PaymentChannel) => {
    setChannel(next);
    dropOrder();
  };

  const createOrder = async () => {
    if (orders.busy) return;
    // Plan and channel are fixed before the call, so that isWanted can compare them with what is
    // chosen when the answer arrives.
    const request = { channel: channel(), plan_id: planId() };
    const { plan_id } = request;
    if (plan_id === undefined) return tell(false, '先在上面点选一个套餐。');
    // The code before it may turn out to be paid meanwhile: nobody must pay twice.
    const isWanted = () => !removed && !paid() && request.channel === channel() && plan_id === planId();

    setMessage(undefined);
    // After a finished purchase paid is still true, and isWanted would turn down the new order
    // without this reset. The earlier order stays in place until the new one replaces it.
    setPaid(false);
    const isDone = await orders.run(
      'create an order',
      async () => {
        const created = await desktopAPI.builtin.createOrder({ channel: request.channel, plan_id });
        if (!isWanted()) return;
        setOrder(created);
        const phone = `用手机${paymentChannelLabel(created.channel)}扫下面的二维码`;
        tell(true, `${phone}，付 ${created.price_yuan} 元，到账 ${created.credits} Credits。`);
      },
      (reason) => `下单没成功：${reason}`,
    );
    // A failure is shown only if the order is still wanted: it must not cover the news of a
    // payment or speak about a plan that was left.
    if (isDone || !isWanted()) return;
    setOrder(undefined);
    tell(false, orders.error);
  };

  const checkOrder = async () => {
    // The number is kept across the wait and compared afterwards, so an answer about a replaced
    // order is ignored. The check of paid lets only the first of several 'paid' answers through to
    // take.
    const asked = order()?.out_trade_no;
    if (asked === undefined) return;
    try {
      const answer = await desktopAPI.builtin.orderStatus(asked);
      if (!removed && !paid() && order()?.out_trade_no === asked) take(answer);
    } catch (error) {
      console.warn('套餐订单状态查询失败:', error);
    }
  };
  // Polling needs an unpaid order and rests while an order is being made or checked by hand. A
  // failed question is only logged, so the order and its code stay for the next attempt.
  usePoll(ORDER_POLL_MS, checkOrder, () => order() && !paid() && !orders.busy);

  // 'created' means still unpaid and changes nothing. 'paid' keeps the order and reports once;
  // every other status drops the order, and the code goes with it.
  function take(answer: BuiltinOrder): void {
    if (answer.status === 'created') return;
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
    orders,
    message,
    choosePlan,
    chooseChannel,
    createOrder,
    // Running through orders makes the panel's buttons busy during the question and keeps a new
    // order from starting in that time.
    checkNow: () => orders.run('check the order', checkOrder),
  };
}
