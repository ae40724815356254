import type { ReviewCard } from '../../shared/records/flashcard.ts';
import { cardLessonLabel } from '../ui/cardLabels.ts';

/** "manual" stands for cards without a course. */
export type CourseChoice = 'all' | 'manual' | number;
export type CollectionChoice = 'all' | 'uncollected' | 'collected';

export interface CardFilter {
  text: string;
  course: CourseChoice;
  collection: CollectionChoice;
}

export function filterCards(
  cards: readonly ReviewCard[],
  { text, course, collection }: CardFilter,
): ReviewCard[] {
  const words = text.trim().toLowerCase();
  return cards.filter(
    (card) =>
      (course === 'all' || course === (card.course_id ?? 'manual')) &&
      (collection === 'all' || (collection === 'collected') === Boolean(card.collected)) &&
      (words === '' || searchedText(card).includes(words)),
  );
}

function searchedText(card: ReviewCard): string {
  return [card.front, card.back, cardLessonLabel(card), card.course_name].join('\n').toLowerCase();
}

/** The courses from which the cards come, in the order in which they first appear. */
export function courseChoices(cards: readonly ReviewCard[]): [CourseChoice, label: string][] {
  const choices = new Map<CourseChoice, string>();
  for (const { course_id, course_name } of cards) {
    const choice = course_id ?? 'manual';
    if (!choices.has(choice))
      choices.set(choice, course_id ? course_name || `课程 #${course_id}` : '自己整理');
  }
  return [...choices];
}
