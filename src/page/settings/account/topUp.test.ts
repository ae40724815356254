/*
 * Tests the order logic of createTopUp without any panel, with the host's answers released by
 * hand. Every invoke is parked in a list until a test answers it, which lets a test change the
 * plan, pay or close the panel while a call is still open. Fake timers drive the polling. Each
 * test starts with two plans loaded and plan 1 as the default, and ends by disposing its Solid
 * root.
 */
import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDesktopApi } from '../../../shared/api/desktopApi.ts';
import type { BuiltinOrder, BuiltinOrderRequest } from '../../../shared/records/builtin.ts';
import { createTopUp } from './topUp.ts';

/** The calls that wait for an answer, oldest first. */
let waiting: { channel: string; argument: unknown; answer: (value: unknown) => void }[];
let topUp: ReturnType<typeof createTopUp>;
let remove: () => void;
const onPaid = vi.fn();

beforeEach(async () => {
  vi.useFakeTimers();
  onPaid.mockClear();
  waiting = [];
  globalThis.desktopAPI = createDesktopApi({
    // The promise stays open until its answer function is called, so the order of the answers is
    // entirely up to the test.
    invoke: (channel, [argument]) =>
      new Promise((answer) => {
        waiting.push({ channel, argument, answer });
      }),
    subscribe: () => () => {},
    send() {},
  });
  // createTopUp registers a cleanup, which needs an owner. The root supplies one, and its dispose
  // function plays the part of closing the panel.
  createRoot((dispose) => {
    remove = dispose;
    topUp = createTopUp(onPaid);
  });
  // Without this answer planId would be undefined and createOrder would stop at its request to
  // choose a plan.
  await answer('builtin:plans', { items: [{ id: 1 }, { id: 2 }] });
});
afterEach(() => {
  remove();
  vi.useRealTimers();
});

/**
 * Takes the oldest open call on the channel, so one has to be waiting. Advancing by 0 ms lets the
 * promise callbacks run before the test goes on.
 */
async function answer(channel: string, value: unknown): Promise<void> {
  const [call] = waiting.splice(
    waiting.findIndex((each) => each.channel === channel),
    1,
  );
  call!.answer(value);
  await vi.advanceTimersByTimeAsync(0);
}

function orderOf(plan_id: number, status: BuiltinOrder['status'] = 'created') {
  const out_trade_no = `order-${plan_id}`;
  return { out_trade_no, qr_content: `pay:${plan_id}`, status, channel: 'wechat_native', credits: 1000 };
}

const shownCode = () => topUp.order()?.qr_content;
/**
 * Only questions without an answer count, because answer takes a call off the list.
 */
const polls = () => waiting.filter(({ channel }) => channel === 'builtin:orderStatus').length;

it('never shows the code of a plan that is no longer chosen', async () => {
  topUp.createOrder();
  topUp.choosePlan(2);
  await answer('builtin:createOrder', orderOf(1));
  // The late order for plan 1 leaves no code and no message behind, yet its action has ended, so
  // the next order can start.
  expect([shownCode(), topUp.message(), topUp.orders.busy]).toEqual([undefined, undefined, false]);

  topUp.createOrder();
  expect((waiting.at(-1)!.argument as BuiltinOrderRequest).plan_id).toBe(2);
  await answer('builtin:createOrder', orderOf(2));
  expect(shownCode()).toBe('pay:2');

  // One poll interval passes, so a question about plan 2's order is open when the plan changes.
  await vi.advanceTimersByTimeAsync(2500);
  topUp.choosePlan(1);
  topUp.createOrder();
  await answer('builtin:createOrder', orderOf(1));
  // Status of the order for plan 2, asked for before the change.
  await answer('builtin:orderStatus', orderOf(2, 'closed'));
  // The 'closed' belongs to order-2, while order-1 is the current one, so its code has to stay.
  expect(shownCode()).toBe('pay:1');
});

it('reports a payment once, however many questions were on their way', async () => {
  topUp.createOrder();
  await answer('builtin:createOrder', orderOf(1));
  await vi.advanceTimersByTimeAsync(2500);
  topUp.checkNow();
  // One question comes from the timer and one from checkNow. Both will be answered with 'paid',
  // but only the first may call onPaid.
  expect(polls()).toBe(2);
  await answer('builtin:orderStatus', orderOf(1, 'paid'));
  await answer('builtin:orderStatus', orderOf(1, 'paid'));
  expect(onPaid).toHaveBeenCalledTimes(1);
  expect(topUp.message()).toEqual({ ok: true, text: '已到账 1000 Credits，可以接着上课了。' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(polls()).toBe(0);
});

it('offers no second code for what turns out to be paid', async () => {
  topUp.createOrder();
  await answer('builtin:createOrder', orderOf(1));
  await vi.advanceTimersByTimeAsync(2500);
  topUp.createOrder();
  await answer('builtin:orderStatus', orderOf(1, 'paid'));
  // The payment of the first order became known while this one was being made, so the new order is
  // thrown away and the message about the credits stays.
  await answer('builtin:createOrder', { ...orderOf(1), out_trade_no: 'another' });
  expect([topUp.paid(), topUp.message()?.text]).toEqual([true, '已到账 1000 Credits，可以接着上课了。']);
});

it('stops asking when the panel is closed, also while an order is being made', async () => {
  topUp.createOrder();
  remove();
  // The order arrives after the cleanup has run. It must not be stored, and no polling may start
  // for it.
  await answer('builtin:createOrder', orderOf(1));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(polls()).toBe(0);
});
