import { gapFlashcards, nodeQuiz, sessionEndFlashcards, stepQuiz } from './cards.ts';
import { coverage } from './coverage.ts';
import type { LearningSpec } from './learningSpec.ts';
import { reviewAsk } from './reviewQuestions.ts';
import { teachingTurn } from './teachingTurn.ts';

/** Loaded by whoever needs to know them all, as the prompt manager does. */
export const LEARNING_SPECS: LearningSpec[] = [
  stepQuiz,
  nodeQuiz,
  sessionEndFlashcards,
  gapFlashcards,
  coverage,
  reviewAsk,
  teachingTurn,
];
