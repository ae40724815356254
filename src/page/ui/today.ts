import { createSignal } from 'solid-js';
import { todayDayKey } from '../../shared/days.ts';
import { usePoll } from './poll.ts';

const [noted, note] = createSignal(todayDayKey());

/** The local day. What shows it follows at midnight, and on the morning after a night with the lid closed. */
export function today(): string {
  noted();
  return todayDayKey();
}

/** To be called once, by what is always there. */
export const watchMidnight = () => usePoll(30_000, () => note(todayDayKey()));
