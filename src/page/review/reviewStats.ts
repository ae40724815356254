import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';

/** How much is due, and when. Cards fall due by themselves, also overnight. */
export function createReviewStats() {
  const stats = createHostData('review statistics', () => desktopAPI.review.stats(), {
    on: [desktopAPI.onReviewChanged],
  });
  usePoll(60_000, stats.reload);
  return stats;
}
