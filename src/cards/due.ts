/** What is due for review, now and in the days to come. */
import { countCardsByDue, nextDueTime } from '../db/cards/reviewCards.ts';
import { dayStart, formatDayKey } from '../shared/days.ts';
import type { NodeCardStats, ReviewStats } from '../shared/records/flashcard.ts';
import { masteryLevel, readNodeCards } from './mastery.ts';

const FORECAST_DAYS = 7;

export function stats(now = new Date()): ReviewStats {
  const second = Math.floor(now.getTime() / 1000);
  // What is due between two of these times is due on the same day, and either now or later.
  const counts = countCardsByDue([0, second + 1, ...weekAhead(now).map(({ end }) => end)]);
  return {
    ...forecast(counts, now),
    uncollected: counts.reduce((sum, { uncollected }) => sum + uncollected, 0),
    next_due: nextDueTime(second),
  };
}

/** The times are Unix seconds, null for at once. */
export function forecastReviews(times: readonly (number | null)[], now: Date): Forecast {
  const groups = times.map((time) => ({ time, live: 1 }));
  return forecast(groups, now);
}

type Forecast = Pick<ReviewStats, 'total' | 'due' | 'forecast'>;

/** So many are due at that time, or on the same day behind it. */
interface DueGroup {
  time: number | null;
  live: number;
}

function forecast(groups: readonly DueGroup[], now: Date): Forecast {
  const days = weekAhead(now);
  let [total, due] = [0, 0];
  for (const { time, live } of groups) {
    total += live;
    if ((time ?? 0) <= now.getTime() / 1000) due += live;
    const day = days.find(({ end }) => (time ?? 0) < end);
    if (day) day.count += live;
  }
  return { total, due, forecast: days.map(({ date, count }) => ({ date, count })) };
}

const weekAhead = (now: Date) =>
  Array.from({ length: FORECAST_DAYS }, (_, day) => ({
    date: formatDayKey(dayStart(now, day)),
    end: dayStart(now, day + 1).getTime() / 1000,
    count: 0,
  }));

/** What the canvas shows of each node's cards. */
export function nodeStats(mindmapId: number): NodeCardStats[] {
  return readNodeCards(mindmapId).map((node) => ({
    node_id: node.node_id,
    cards: node.cards,
    due: node.due,
    mastery: masteryLevel(node),
  }));
}
