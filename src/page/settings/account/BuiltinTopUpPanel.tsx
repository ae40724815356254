/*
 * Lets the user pick a plan and a payment channel, makes an order and shows its QR code. The panel
 * itself keeps no state: all of it lives in what createTopUp returns, and the clicks go straight
 * to its functions. The code and the button for asking about the payment are there only while an
 * order exists that is not known to be paid. Errors in fetching the plans have their own line,
 * while news about the order comes through message.
 */
import { For, Show } from 'solid-js';
import { Choices } from '../../ui/Choices.tsx';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { QrCodeImage } from '../../ui/QrCodeImage.tsx';
import { PAYMENT_CHANNEL_LABELS, planValidityLabel } from './labels.ts';
import { createTopUp } from './topUp.ts';

export function BuiltinTopUpPanel(props: { onPaid: () => void }) {
  // The arrow reads props.onPaid at the moment of payment, so a handler that was replaced in the
  // meantime is still the right one.
  const topUp = createTopUp(() => props.onPaid());
  // An order that has been paid still counts here, so the label goes back to the first wording
  // only once the order is dropped or has expired.
  const mainLabel = () => (topUp.order() ? '换一张二维码' : '生成付款二维码');

  return (
    <section class="builtin-panel">
      <div class="plan-list">
        <For each={topUp.plans()?.items} fallback={!topUp.plans.error && <p>正在取套餐…</p>}>
          {(plan) => (
            <button
              type="button"
              class="plan"
              classList={{ active: plan.id === topUp.planId() }}
              aria-pressed={plan.id === topUp.planId()}
              onClick={() => topUp.choosePlan(plan.id)}
            >
              <span class="plan-name">{plan.name}</span>
              <span class="plan-price">
                <strong>{plan.price_yuan}</strong> 元
              </span>
              <span class="plan-credits">+{plan.credits} Credits</span>
              <small>
                本小时 {plan.cap_hour}／本 4 小时 {plan.cap_4h}／今天 {plan.cap_day}
              </small>
              <small>{planValidityLabel(plan)}</small>
            </button>
          )}
        </For>
      </div>
      <ErrorLine text={topUp.plans.error} />
      <div class="choice-row">
        <span>支付方式</span>
        <Choices
          label="支付方式"
          options={PAYMENT_CHANNEL_LABELS}
          value={topUp.channel()}
          onChoose={topUp.chooseChannel}
        />
        <button
          type="button"
          class="btn btn-primary"
          disabled={topUp.orders.busy}
          onClick={topUp.createOrder}
        >
          {topUp.orders.busy ? '处理中…' : mainLabel()}
        </button>
        <Show when={topUp.order() && !topUp.paid()}>
          <button type="button" class="btn" disabled={topUp.orders.busy} onClick={topUp.checkNow}>
            我付好了，查一下
          </button>
        </Show>
      </div>
      <Show when={topUp.message()}>
        {(message) => (
          <p classList={{ 'ok-line': message().ok, 'error-line': !message().ok }} role="status">
            {message().text}
          </p>
        )}
      </Show>
      <Show when={!topUp.paid() && topUp.order()?.qr_content}>
        {(text) => (
          <div ref={showWhole} class="payment-code">
            <QrCodeImage url={text()} />
          </div>
        )}
      </Show>
    </section>
  );
}

/** The code comes below everything else, often below the window's edge. */
function showWhole(code: HTMLElement): void {
  // A ref runs when the element is made, before it stands in the document, where scrolling would
  // have no effect; the next frame is late enough. With 'nearest' the page stays still if the code
  // is already in full view. When a new order replaces one whose code is showing, the element
  // stays and only its url changes, so there is no second scroll.
  requestAnimationFrame(() => code.scrollIntoView({ behavior: 'smooth', block: 'nearest' }));
}
