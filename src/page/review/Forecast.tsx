import { For } from 'solid-js';
import { parseDayKey } from '../../shared/days.ts';
import type { DayCount } from '../../shared/records/flashcard.ts';
import { WEEKDAY_NAMES } from '../ui/text.ts';

/** How much comes up on each day of the week ahead. */
export function Forecast(props: { days: readonly DayCount[] }) {
  return (
    <section class="forecast">
      <h3>未来一周</h3>
      <ol>
        <For each={props.days}>
          {({ date, count }, index) => (
            <li classList={{ today: index() === 0, empty: count === 0 }} title={dateText(date)}>
              <span>{forecastDayLabel(date, index())}</span>
              <strong>{count}</strong>
            </li>
          )}
        </For>
      </ol>
    </section>
  );
}

const weekday = (date: string) => WEEKDAY_NAMES[parseDayKey(date).getDay()]!;

function forecastDayLabel(date: string, index: number): string {
  return ['今天', '明天'][index] ?? weekday(date);
}

function dateText(date: string): string {
  const day = parseDayKey(date);
  return `${day.getMonth() + 1}月${day.getDate()}日 ${weekday(date)}`;
}
