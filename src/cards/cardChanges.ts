/** What a learner does with his cards. Every page hears of it. */
import { broadcast } from '../base/events.ts';
import { setFlashcardsCollected, setFlashcardsImportance } from '../db/cards/flashcards.ts';
import { deleteCards } from '../db/cards/reviewCards.ts';
import type { Grade, ReviewCard } from '../shared/records/flashcard.ts';
import { grade } from './grade.ts';

export function removeCards(cardIds: unknown): number {
  return announced(deleteCards(cardIds));
}

export function changeImportance(cardIds: unknown, importance: unknown): number {
  return announced(setFlashcardsImportance(cardIds, Number(importance)));
}

export function collectCards(cardIds: unknown, collected: boolean): number {
  return announced(setFlashcardsCollected(cardIds, collected));
}

export function gradeInReview(cardId: number, rating: Grade): ReviewCard {
  const card = grade(cardId, rating);
  broadcast('review:changed', { card_id: cardId, rating });
  return card;
}

function announced(changed: number): number {
  if (changed > 0) broadcast('review:changed', { card_id: 0, rating: 0 });
  return changed;
}
