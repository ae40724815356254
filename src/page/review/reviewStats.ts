import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';

/** How many cards are due, and when. They fall due by themselves, also overnight. */
export function createReviewStats() {
  const stats = createHostData('review statistics', () => desktopAPI.review.stats(), {
    on: [desktopAPI.onReviewChanged],
  });
  usePoll(60_000, stats.reload);
  return stats;
}

/** The same of the knowledge points to recall. A recall ends with an answer of the coach. */
export function createRecallStats() {
  const stats = createHostData('recall statistics', () => desktopAPI.recall.stats(), {
    on: [desktopAPI.onTaskComplete],
  });
  usePoll(60_000, stats.reload);
  return stats;
}
