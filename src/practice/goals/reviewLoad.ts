import { dayStart, parseDayKey } from '../../shared/days.ts';
import type { ReviewLoad } from '../../shared/records/studyPlan.ts';

const SECONDS_PER_CARD = 15;

/**
 * The cards due on each day, from their times in Unix seconds, null for at once. Today has all that are overdue; what was
 * due on a past day counts today, if at all.
 */
export function createReviewLoads(
  times: readonly (number | null)[],
  today: string,
): (day: string) => ReviewLoad {
  const due = Float64Array.from(times, (time) => time ?? 0).sort();
  const known = new Map<string, ReviewLoad>();

  const countCards = (day: string) => {
    if (day < today) return 0;
    const start = parseDayKey(day);
    return countBefore(due, dayStart(start, 1)) - (day === today ? 0 : countBefore(due, start));
  };
  return (day) => {
    let load = known.get(day);
    if (!load) {
      const cards = countCards(day);
      load = { day, cards, minutes: Math.ceil((cards * SECONDS_PER_CARD) / 60) };
      known.set(day, load);
    }
    return load;
  };
}

function countBefore(ascending: Float64Array, date: Date): number {
  const end = date.getTime() / 1000;
  let [low, high] = [0, ascending.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ascending[middle]! < end) low = middle + 1;
    else high = middle;
  }
  return low;
}
