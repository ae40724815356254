/*
 * Shows what the credits were spent on: totals, a table grouped by day or by purpose, and the list
 * of single calls. Summary and records are fetched independently, so changing the grouping leaves
 * the list alone. The list grows by pages: each answer brings the cursor for the next one, and the
 * button for more is there only while such a cursor exists. The three sources of errors share one
 * line, where the summary's comes first.
 */
import { createSignal, For, Show } from 'solid-js';
import { createActions } from '../../ui/actions.ts';
import { Choices } from '../../ui/Choices.tsx';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { createHostData } from '../../ui/hostData.ts';
import { Readings } from '../../ui/Readings.tsx';
import { formatDateTime } from '../../ui/text.ts';
import { usageCapabilityLabel } from './labels.ts';

type Grouping = 'day' | 'capability';

/**
 * The first of each pair goes to the host as group_by, the second is the word on the button.
 */
const GROUPINGS: [Grouping, string][] = [
  ['day', '按天'],
  ['capability', '按用途'],
];
/**
 * One number serves as the limit for the buckets, as the limit for each page of records and as the
 * count named on the button for more.
 */
const PAGE_SIZE = 30;

export function BuiltinUsagePanel() {
  const [grouping, setGrouping] = createSignal<Grouping>('day');
  // The answer carries the grouping it was asked for. The table takes its heading and its labels
  // from that and not from grouping(), which changes at the click: otherwise day keys could stand
  // under the heading for purposes until the new answer is in.
  const summary = createHostData(
    'usage summary',
    async (by) => ({ ...(await desktopAPI.builtin.usageSummary({ group_by: by, limit: PAGE_SIZE })), by }),
    { of: grouping, keepsLast: true },
  );
  const records = createHostData('usage records', () =>
    desktopAPI.builtin.usageRecords({ limit: PAGE_SIZE }),
  );
  const older = createActions();
  // The cursor comes from next_before_id of the latest page. The button is disabled while a page
  // is loading, since a second click would ask with the same cursor and append the same rows
  // twice.
  const loadOlder = (before_id: number) =>
    older.run('load usage records', async () => {
      const page = await desktopAPI.builtin.usageRecords({ limit: PAGE_SIZE, before_id });
      // The new page's own fields win, above all next_before_id, while its rows go behind those
      // already shown. With 30 rows on screen and 12 in the answer the list has 42, and if the
      // answer has no further cursor the button disappears.
      records.change(({ items }) => ({ ...page, items: [...items, ...page.items] }));
    });

  // A record whose status is not 'ok' says that nothing was charged instead of giving its credits.
  // The text for an empty list depends on whether the records are still loading.
  return (
    <section class="builtin-panel">
      <Show when={summary()?.overall}>
        {(overall) => (
          <Readings
            of={[
              ['Credits 余额', overall().credits],
              ['今天消耗', overall().spent_today_credits],
              ['累计消耗', overall().spent_credits],
              ['累计买入', overall().purchased_credits],
            ]}
          />
        )}
      </Show>
      <div class="choice-row">
        <span>按什么看</span>
        <Choices label="按什么看" options={GROUPINGS} value={grouping()} onChoose={setGrouping} />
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
        when={records()?.items.length}
        fallback={<p>{records.loading ? '正在取…' : '还没有调用记录。开通后上一次课，这里就有行。'}</p>}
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
            <For each={records()?.items}>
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
      <Show when={records()?.next_before_id}>
        {(cursor) => (
          <button
            type="button"
            class="btn usage-more"
            disabled={older.busy}
            onClick={() => loadOlder(cursor())}
          >
            {older.busy ? '正在取…' : `再看 ${PAGE_SIZE} 条`}
          </button>
        )}
      </Show>
      <ErrorLine text={summary.error || records.error || older.error} />
    </section>
  );
}
