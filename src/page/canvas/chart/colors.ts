/** The colours that charts have in both themes. */

/** Around what the narration talks about right now. */
export const CHART_FOCUS_RING = 'rgba(255, 152, 0, 0.9)';
export const SERIES_COLORS = ['#1976d2', '#388e3c', '#f57c00', '#7b1fa2'];
/** A pie colours its labels, of which there are more than series. */
export const WIDE_CHART_PALETTE = [...SERIES_COLORS, '#00838f', '#c2185b', '#5d4037', '#455a64'];
/** What the narration has yet to reach. */
export const UNREACHED_ALPHA = 0.25;
