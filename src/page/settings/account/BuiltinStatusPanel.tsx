import './account.css';
import { createSignal, For, onMount, Show } from 'solid-js';
import type { BuiltinStatus, CreditWindow } from '../../../shared/records/builtin.ts';
import { cleanChannelError } from '../../ui/text.ts';
import { Figure } from '../Figure.tsx';
import { BuiltinTopUpPanel } from './BuiltinTopUpPanel.tsx';
import { BuiltinUsagePanel } from './BuiltinUsagePanel.tsx';
import { planExpiryLabel, RATE_WINDOWS, windowResetLabel } from './labels.ts';

/** Balance and limits of the account; below them, one at a time, the plans to buy and the usage. */
export function BuiltinStatusPanel() {
  const [status, setStatus] = createSignal<BuiltinStatus>();
  const [loadError, setLoadError] = createSignal('');
  const [subPanel, setSubPanel] = createSignal<'none' | 'recharge' | 'usage'>('none');
  let lastLoad = 0;

  const load = async () => {
    const thisLoad = ++lastLoad;
    try {
      const next = await desktopAPI.builtin.status();
      // The balance from before a payment may arrive after the one that follows it.
      if (thisLoad !== lastLoad) return;
      setStatus(next);
      setLoadError('');
    } catch (error) {
      setLoadError(cleanChannelError(error));
    }
  };
  onMount(load);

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

  return (
    <>
      <Show
        when={status()?.signed_in && status()}
        fallback={<p class="well builtin-pending">{status()?.identity_note ?? '正在连接内置AI服务…'}</p>}
      >
        {(account) => (
          <>
            <div class="settings-strip">
              <Figure label="Credits 余额" value={account().credits ?? '—'} />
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
      <Show when={status()?.balance_error}>
        <p class="error-line">{status()!.balance_error}</p>
      </Show>
      <Show when={subPanel() === 'recharge' && status()}>
        <BuiltinTopUpPanel onPaid={load} />
      </Show>
      <Show when={subPanel() === 'usage' && status()}>
        <BuiltinUsagePanel />
      </Show>
      <Show when={loadError()}>
        <p class="error-line">{loadError()}</p>
      </Show>
    </>
  );
}

function RateWindow(props: { label: string; window?: CreditWindow }) {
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
            <small>{windowResetLabel(window().reset_at)}刷新</small>
          </>
        )}
      </Show>
    </div>
  );
}
