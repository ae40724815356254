/** What is due for review, now and in the days to come. */
import { countUncollected, liveReviewTimes } from '../db/cards/reviewCards.ts';
import { dayStart, formatDayKey } from '../shared/days.ts';
import type { NodeCardStats, ReviewStats } from '../shared/records/flashcard.ts';
import { masteryLevel, readNodeCards } from './mastery.ts';

const FORECAST_DAYS = 7;

export function stats(now = new Date()): ReviewStats {
  return { ...forecastReviews(liveReviewTimes(), now), uncollected: countUncollected() };
}

/** The times are Unix seconds, null for at once. */
export function forecastReviews(
  times: readonly (number | null)[],
  now: Date,
): Pick<ReviewStats, 'total' | 'due' | 'forecast'> {
  const days = Array.from({ length: FORECAST_DAYS }, (_, day) => ({
    date: formatDayKey(dayStart(now, day)),
    end: dayStart(now, day + 1).getTime() / 1000,
    count: 0,
  }));
  let due = 0;
  for (const time of times) {
    if ((time ?? 0) <= now.getTime() / 1000) due++;
    const day = days.find(({ end }) => (time ?? 0) < end);
    if (day) day.count++;
  }
  return { total: times.length, due, forecast: days.map(({ date, count }) => ({ date, count })) };
}

/** What the canvas shows of each node's cards. */
export function nodeStats(mindmapId: number): NodeCardStats[] {
  return readNodeCards(mindmapId).map((node) => ({
    node_id: node.node_id,
    cards: node.cards,
    due: node.due,
    mastery: masteryLevel(node),
  }));
}
