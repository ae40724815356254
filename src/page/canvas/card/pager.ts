/** Where the page buttons and the action buttons of an open card lie: what is painted and what a press hits. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import type { Rect } from '../geometry.ts';
import { descriptionTop, pageBarHeight } from './areas.ts';
import { buttonRoom, buttonRowWidth, type CardButton, cardActionButtons, wrapButtonRows } from './buttons.ts';
import {
  BUTTON_GAP,
  BUTTON_HEIGHT,
  BUTTON_TOP,
  CARD_PAD_X,
  CARD_PAD_Y,
  PAGER_BUTTON_SIZE,
  PILL_HEIGHT,
  PILL_PAD,
} from './metrics.ts';
import type { CardMeasure } from './model.ts';
import type { CardUiState } from './state.ts';

export interface PagerAction extends Pick<CardButton, 'hit' | 'label'> {
  rect: Rect;
}

export interface PagerLayout {
  bar: Rect;
  /** Both only for a deck of several pages. */
  prevBtn?: Rect;
  nextBtn?: Rect;
  /** One for each row of action buttons. */
  pills: Rect[];
  actions: PagerAction[];
}

/**
 * Everything is derived from the measure and the state at each call, so they must be the ones that
 * the card is painted with. A closed card and a deck without slides have no pager.
 */
export function cardPagerLayout(
  node: LightNode,
  measure: CardMeasure,
  state: CardUiState,
  pageIndex = 0,
  recallAllowed = false,
): PagerLayout | null {
  if (!measure.isExpanded || measure.descriptionPageCount === 0) return null;
  const bar: Rect = {
    x: node.pos_x + CARD_PAD_X,
    y: descriptionTop(node, measure),
    w: measure.width - 2 * CARD_PAD_X,
    h: pageBarHeight(measure.descriptionPageCount),
  };
  const pills: Rect[] = [];
  const actions: PagerAction[] = [];
  // An index past the end means the last page, as it does for the measure: 7 in a deck of two
  // becomes 1.
  const page = Math.min(pageIndex, measure.descriptionPageCount - 1);
  const rows = wrapButtonRows(
    cardActionButtons(node.id, state, page, recallAllowed),
    buttonRoom(measure.width),
  );
  const bottom = node.pos_y + measure.height - CARD_PAD_Y;
  for (const [index, row] of rows.entries()) {
    const width = buttonRowWidth(row) + 2 * PILL_PAD;
    // The rows are stacked up from the bottom padding: of two, the first begins 68 above it and
    // the second 34. A row wider than the bar starts at its left edge instead of being centred.
    const pill: Rect = {
      x: bar.x + Math.max(0, (bar.w - width) / 2),
      y: bottom - (rows.length - index) * PILL_HEIGHT,
      w: width,
      h: PILL_HEIGHT,
    };
    pills.push(pill);
    let x = pill.x + PILL_PAD;
    // This width is the button's own and hides that of the row.
    for (const { hit, label, width } of row) {
      actions.push({ hit, label, rect: { x, y: pill.y + BUTTON_TOP, w: width, h: BUTTON_HEIGHT } });
      x += width + BUTTON_GAP;
    }
  }
  // A deck of one page has a bar without height, and no arrows.
  if (bar.h === 0) return { bar, pills, actions };

  // In a bar 32 high the arrows of 26 leave 3 above and below.
  const button = { y: bar.y + (bar.h - PAGER_BUTTON_SIZE) / 2, w: PAGER_BUTTON_SIZE, h: PAGER_BUTTON_SIZE };
  const prevBtn = { ...button, x: bar.x };
  const nextBtn = { ...button, x: bar.x + bar.w - PAGER_BUTTON_SIZE };
  return { bar, prevBtn, nextBtn, pills, actions };
}
