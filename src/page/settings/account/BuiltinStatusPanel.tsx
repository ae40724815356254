/*
 * Shows the account's credits, its rate windows and the plans in use, and opens the shop or the
 * usage table beneath them. One account status feeds the readings, and it is loaded again when the
 * shop reports a payment. Until the account is signed in, a note stands in place of the readings.
 * A single signal holds which lower panel is open, so the two are not open together.
 */
import './account.css';
import { createMemo, createSignal, For, Show } from 'solid-js';
import type { CreditWindow } from '../../../shared/records/builtin.ts';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { Readings } from '../../ui/Readings.tsx';
import { BuiltinTopUpPanel } from './BuiltinTopUpPanel.tsx';
import { BuiltinUsagePanel } from './BuiltinUsagePanel.tsx';
import { planExpiryLabel, RATE_WINDOWS, windowResetLabel } from './labels.ts';

/** Balance and limits of the account; below them, one at a time, the plans to buy and the usage. */
export function BuiltinStatusPanel() {
  const status = createHostData('account status', () => desktopAPI.builtin.status());
  // The shop is latched: wasInShop turns true at the first visit and then stays true, whatever
  // subPanel says later.
  const [subPanel, setSubPanel] = createSignal<'none' | 'recharge' | 'usage'>('none');
  /** An order goes on while its buyer looks at something else. */
  const wasInShop = createMemo<boolean>((before) => before || subPanel() === 'recharge', false);

  // Pressing the button of the open panel goes back to 'none'; pressing the other one swaps the
  // panels in one step.
  const subPanelButton = (panel: 'recharge' | 'usage', label: string) => (
    <button
      type="button"
      class="btn"
      classList={{ active: subPanel() === panel }}
      aria-expanded={subPanel() === panel}
      onClick={() => setSubPanel(subPanel() === panel ? 'none' : panel)}
    >
      {label}
    </button>
  );

  // The two lower panels close in different ways. The shop is only hidden, because removing it
  // would run the cleanup in createTopUp and end the watch over an unpaid order. The usage panel
  // is really removed, so it fetches its figures afresh each time it is opened.
  return (
    <>
      <Show
        when={status()?.signed_in && status()}
        fallback={
          <p class="well builtin-pending">
            <Show when={status()?.identity_note} fallback="正在连接内置AI服务…">
              {(note) => `${note()}也可以在「服务来源」里改选「自定义AI服务」，用自己的模型。`}
            </Show>
          </p>
        }
      >
        {(account) => (
          <>
            <div class="settings-strip">
              <Readings of={[['Credits 余额', account().credits ?? '—']]} />
              <div class="settings-buttons">
                {subPanelButton('recharge', '买套餐')}
                {subPanelButton('usage', '看用量')}
              </div>
            </div>
            <div class="rate-windows">
              <For each={RATE_WINDOWS}>
                {([key, label]) => <RateWindow label={label} window={account().windows?.[key]} />}
              </For>
            </div>
            <Show when={account().plans.length > 0}>
              <p class="builtin-plans">
                在用套餐：
                {account()
                  .plans.map((plan) => `${plan.name} ${planExpiryLabel(plan)}`)
                  .join('\u3000')}
              </p>
            </Show>
          </>
        )}
      </Show>
      <ErrorLine text={status()?.balance_error} />
      <Show when={wasInShop() && status()}>
        <div hidden={subPanel() !== 'recharge'}>
          <BuiltinTopUpPanel onPaid={status.reload} />
        </div>
      </Show>
      <Show when={subPanel() === 'usage' && status()}>
        <BuiltinUsagePanel />
      </Show>
      <ErrorLine text={status.error} />
    </>
  );
}

/**
 * The window is optional: while the account has no figures for this key, a dash takes the place of
 * the numbers and the bar.
 */
function RateWindow(props: { label: string; window?: CreditWindow }) {
  // The bar's width is the used share, held at 100. With 30 used of 120 it is 25%, and with 150 of
  // 120 it is 100% and not 125%. A cap of 0 is divided as 1, so 0 of 0 gives 0% instead of NaN.
  return (
    <div class="well rate-window">
      <span>{props.label}</span>
      <Show when={props.window} fallback="—">
        {(window) => (
          <>
            <span>
              <strong>{window().used}</strong> / {window().cap}
            </span>
            <div class="progress-bar">
              <span style={{ width: `${Math.min(100, (100 * window().used) / (window().cap || 1))}%` }} />
            </div>
            <small>{windowResetLabel(window().reset_at)}</small>
          </>
        )}
      </Show>
    </div>
  );
}
