import { gapFlashcards, nodeQuiz, sessionEndFlashcards, stepQuiz } from './cards.ts';
import { casualFinish, casualTurn } from './casualChat.ts';
import { buddy, preclassLearner } from './classmates.ts';
import { coverage } from './coverage.ts';
import { evaluator } from './evaluator.ts';
import { examGrade, examPaper } from './exam.ts';
import { jsonRepair } from './jsonRepair.ts';
import type { LearningSpec } from './learningSpec.ts';
import { lessonDivide, lessonPlan } from './lessonPreparation.ts';
import { nodeProposer } from './nodeProposer.ts';
import { recallCoach } from './recallCoach.ts';
import { recapRound } from './recapRound.ts';
import { reviewAsk } from './reviewQuestions.ts';
import { reviewSync } from './reviewSync.ts';
import { teachingTurn } from './teachingTurn.ts';

/** Loaded by whoever needs to know them all, as the prompt manager does. */
export const LEARNING_SPECS: LearningSpec[] = [
  teachingTurn,
  jsonRepair,
  evaluator,
  nodeProposer,
  stepQuiz,
  nodeQuiz,
  sessionEndFlashcards,
  gapFlashcards,
  coverage,
  reviewAsk,
  lessonDivide,
  lessonPlan,
  buddy,
  preclassLearner,
  reviewSync,
  examPaper,
  examGrade,
  recapRound,
  casualTurn,
  casualFinish,
  recallCoach,
];
