/**
 * Numbers that a prompt promises and the program keeps. Prompt files name them as `[[CHART_MAX_LABELS]]`. Those that the page
 * shows too stand in `shared`.
 */
import { CHART_LABEL_MAX_CHARS, CHART_MAX_LABELS, CHART_MAX_SERIES } from '../../shared/deckChart.ts';
import { MOST_GAPS } from '../../shared/records/flashcard.ts';
import { RECAP_DEEP_LEVEL, RECAP_FAN_OUT_LIMIT } from '../../shared/records/recap.ts';

export const limits = {
  CHART_LABEL_MAX_CHARS,
  CHART_MAX_LABELS,
  CHART_MAX_SERIES,
  MOST_GAPS,
  /** Of a single-choice question. */
  MIN_OPTIONS: 3,
  MAX_OPTIONS: 4,
  /** Of a lesson's text or an article that a model is given at once. */
  SOURCE_MAX_CHARS: 50_000,
  CHAT_TITLE_MAX_CHARS: 12,
  /** Cards whose content one request of the tutor can fetch. */
  LOAD_NODE_DETAIL_LIMIT: 5,
  /** Lessons that the tutor can have on one page of the course's overview. */
  LOAD_PAGE_SIZE_LIMIT: 50,
  /** Segments that one division sees: the first without a lesson, and those after it. */
  DIVIDE_WINDOW_SIZE: 3,
  /** Other estimates of a lesson's length are no help to the study plan. */
  LESSON_MIN_MINUTES: 5,
  LESSON_MAX_MINUTES: 240,
  /** Lessons after the current one whose plans are made ahead. */
  LESSON_PREFETCH_DEPTH: 2,
  BUDDY_QUESTION_COUNT: 3,
  MAX_NEW_TERMS_PER_STEP: 2,
  /** From this many steps on a lesson plan needs a diagram. */
  DIAGRAM_MIN_STEPS: 4,
  RECAP_MAX_CHANGES_PER_ROUND: 60,
  RECAP_MAX_ROUNDS: 12,
  RECAP_DEEP_LEVEL,
  RECAP_FAN_OUT_LIMIT,
};
