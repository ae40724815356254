/** Numbers that a prompt promises and the program keeps. Prompt files name them as `[[CHART_MAX_LABELS]]`. */
import { CHART_LABEL_MAX_CHARS, CHART_MAX_LABELS, CHART_MAX_SERIES } from '../../shared/deckChart.ts';

export const limits = {
  CHART_LABEL_MAX_CHARS,
  CHART_MAX_LABELS,
  CHART_MAX_SERIES,
  /** Cards whose content one request of the tutor can fetch. */
  LOAD_NODE_DETAIL_LIMIT: 5,
};
