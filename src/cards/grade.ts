import { getReviewCard, getSchedule, saveSchedule } from '../db/cards/reviewCards.ts';
import type { Grade, ReviewCard } from '../shared/records/flashcard.ts';
import { stepCard, wasForgotten } from './fsrs.ts';

/** Moves a card on in its schedule. Pages are told by the caller: a quiz grades many cards in one go. */
export function grade(cardId: number, rating: Grade): ReviewCard {
  if (![1, 2, 3, 4].includes(rating)) throw new Error(`无效的复习评分: ${rating}`);
  const schedule = getSchedule(cardId);
  if (!schedule) throw new Error(`闪卡不存在: ${cardId}`);
  saveSchedule(cardId, stepCard(schedule, rating, new Date()));
  return getReviewCard(cardId)!;
}

/** Whether its last answer was wrong. Nobody can tell of a card that is gone. */
export function isForgotten(cardId: number): boolean {
  const schedule = getSchedule(cardId);
  return schedule !== null && wasForgotten(schedule);
}
