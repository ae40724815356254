import { createSignal, For, onMount, Show } from 'solid-js';
import type { UsageRecord, UsageSummary } from '../../../shared/records/builtin.ts';
import { cleanChannelError, formatDateTime } from '../../ui/text.ts';
import { Choices } from '../Choices.tsx';
import { Figure } from '../Figure.tsx';
import { usageCapabilityLabel } from './labels.ts';

type Grouping = 'day' | 'capability';

const GROUPINGS: [Grouping, string][] = [
  ['day', '按天'],
  ['capability', '按用途'],
];
const PAGE_SIZE = 30;

export function BuiltinUsagePanel() {
  const [grouping, setGrouping] = createSignal<Grouping>('day');
  const [summary, setSummary] = createSignal<UsageSummary & { by: Grouping }>();
  const [records, setRecords] = createSignal<UsageRecord[]>([]);
  const [cursor, setCursor] = createSignal<number | null>(null);
  const [loading, setLoading] = createSignal(false);
  const [error, setError] = createSignal('');

  const loadSummary = async (by: Grouping) => {
    setGrouping(by);
    try {
      const next = await desktopAPI.builtin.usageSummary({ group_by: by, limit: PAGE_SIZE });
      if (by === grouping()) setSummary({ ...next, by });
    } catch (cause) {
      setError(cleanChannelError(cause));
    }
  };
  /** The newest records, or the next older ones after those that are shown. */
  const loadRecords = async (before_id: number | null) => {
    if (loading()) return;
    setLoading(true);
    try {
      const query = before_id === null ? { limit: PAGE_SIZE } : { limit: PAGE_SIZE, before_id };
      const page = await desktopAPI.builtin.usageRecords(query);
      setRecords(before_id === null ? page.items : [...records(), ...page.items]);
      setCursor(page.next_before_id);
      setError('');
    } catch (cause) {
      setError(cleanChannelError(cause));
    }
    setLoading(false);
  };
  onMount(() => {
    loadSummary('day');
    loadRecords(null);
  });

  return (
    <section class="builtin-panel">
      <Show when={summary()?.overall}>
        {(overall) => (
          <div class="usage-figures">
            <Figure label="Credits 余额" value={overall().credits} />
            <Figure label="今天消耗" value={overall().spent_today_credits} />
            <Figure label="累计消耗" value={overall().spent_credits} />
            <Figure label="累计买入" value={overall().purchased_credits} />
          </div>
        )}
      </Show>
      <div class="choice-row">
        <span>按什么看</span>
        <Choices label="按什么看" options={GROUPINGS} value={grouping()} onChoose={loadSummary} />
      </div>
      <Show when={(summary()?.buckets.length ?? 0) > 0 && summary()}>
        {(shown) => (
          <table class="usage-table">
            <thead>
              <tr>
                <th>{shown().by === 'day' ? '日期' : '用在哪'}</th>
                <th>调用次数</th>
                <th>消耗 Credits</th>
              </tr>
            </thead>
            <tbody>
              <For each={shown().buckets}>
                {({ key, calls, credits }) => (
                  <tr>
                    <td>{shown().by === 'day' ? key : usageCapabilityLabel(key)}</td>
                    <td>{calls}</td>
                    <td>{credits}</td>
                  </tr>
                )}
              </For>
            </tbody>
          </table>
        )}
      </Show>
      <h3>每一次调用</h3>
      <Show
        when={records().length > 0}
        fallback={<p>{loading() ? '正在取…' : '还没有调用记录。开通后上一次课，这里就有行。'}</p>}
      >
        <table class="usage-table">
          <thead>
            <tr>
              <th>时间</th>
              <th>用在哪</th>
              <th>消耗 Credits</th>
            </tr>
          </thead>
          <tbody>
            <For each={records()}>
              {(record) => (
                <tr classList={{ failed: record.status !== 'ok' }}>
                  <td>{formatDateTime(record.created_at)}</td>
                  <td>{usageCapabilityLabel(record.capability)}</td>
                  <td>{record.status === 'ok' ? record.credits : '本次没扣费'}</td>
                </tr>
              )}
            </For>
          </tbody>
        </table>
      </Show>
      <Show when={cursor() !== null}>
        <button
          type="button"
          class="btn usage-more"
          disabled={loading()}
          onClick={() => loadRecords(cursor())}
        >
          {loading() ? '正在取…' : `再看 ${PAGE_SIZE} 条`}
        </button>
      </Show>
      <Show when={error()}>
        <p class="error-line">{error()}</p>
      </Show>
    </section>
  );
}
