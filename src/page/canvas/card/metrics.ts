/** The fixed sizes of a card, in world units, and its fonts. */

const FAMILY = 'system-ui, -apple-system, sans-serif';

export const CARD_PAD_X = 16;
export const CARD_PAD_Y = 10;
export const CARD_MIN_WIDTH = 80;
export const CARD_MAX_WIDTH = 280;
export const CARD_RADIUS = 14;

export const TITLE_FONT = `700 15px ${FAMILY}`;
export const TITLE_LINE_HEIGHT = 21;
export const CONTENT_FONT = `400 12.5px ${FAMILY}`;
export const CONTENT_LINE_HEIGHT = 19;
export const TITLE_CONTENT_GAP = 4;

export const RECALL_SCORE_GAP = 8;
/** Kept free right of the title of a node with a recall score. */
export const RECALL_SCORE_ROOM = RECALL_SCORE_GAP + 32;

export const DESCRIPTION_GAP = 10;
/** Only a deck of several pages has a page bar. */
export const PAGE_BAR_HEIGHT = 32;
export const PAGER_BUTTON_SIZE = 26;
export const SLIDE_PAD = 11;
/** Below each band above the slide's text. */
export const BAND_GAP = 8;
export const ANIM_BAND_HEIGHT = 210;
export const ANIM_FRAME_INSET = 10;
export const ANIM_FRAME_TOP = 20;
export const SIM_BAND_HEIGHT = 20;

export const NARRATION_GAP = 10;
export const NARRATION_PAD = 10;
/** Room for the heading of the narration box. */
export const NARRATION_HEADER = 16;

export const BUTTON_FONT = `500 11.5px ${FAMILY}`;
export const BUTTON_TEXT_PAD = 11;
export const BUTTON_MIN_WIDTH = 44;
export const BUTTON_HEIGHT = 24;
export const BUTTON_GAP = 6;
export const BUTTON_TOP = 5;
/** A row of buttons lies on a pill of its own. */
export const PILL_PAD = 6;
export const PILL_HEIGHT = 34;
export const ACTION_ROWS_EXTRA = 12;
export const RECALL_ICON_ROOM = 25;

/** Headings of bands, the recall score and the flashcard count. */
export const BADGE_FONT = `600 11px ${FAMILY}`;
