/** Numbers that a prompt promises and the program keeps. Prompt files name them as `[[CHART_MAX_LABELS]]`. */
import { CHART_LABEL_MAX_CHARS, CHART_MAX_LABELS, CHART_MAX_SERIES } from '../../shared/deckChart.ts';

export const limits = {
  CHART_LABEL_MAX_CHARS,
  CHART_MAX_LABELS,
  CHART_MAX_SERIES,
  /** Cards whose content one request of the tutor can fetch. */
  LOAD_NODE_DETAIL_LIMIT: 5,
  /** Segments that one division sees: the first without a lesson, and those after it. */
  DIVIDE_WINDOW_SIZE: 3,
  /** Lessons after the current one whose plans are made ahead. */
  LESSON_PREFETCH_DEPTH: 2,
  BUDDY_QUESTION_COUNT: 3,
  MAX_NEW_TERMS_PER_STEP: 2,
  /** From this many steps on a lesson plan needs a diagram. */
  DIAGRAM_MIN_STEPS: 4,
  RECAP_MAX_CHANGES_PER_ROUND: 60,
  RECAP_MAX_ROUNDS: 12,
  /** A parent with more children lacks a level between. */
  RECAP_FAN_OUT_LIMIT: 7,
};
