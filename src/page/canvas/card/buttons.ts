/** The action buttons at the bottom of an open card: which there are, how wide, and how they fall into rows. */
import { measureTextWidth } from '../text/width.ts';
import {
  ACTION_ROWS_EXTRA,
  BUTTON_FONT,
  BUTTON_GAP,
  BUTTON_MIN_WIDTH,
  BUTTON_TEXT_PAD,
  CARD_PAD_X,
  PILL_HEIGHT,
  PILL_PAD,
  RECALL_ICON_ROOM,
} from './metrics.ts';
import {
  type CardActionHit,
  type CardUiState,
  isCardAnimPending,
  isCardAnimReady,
  isNarrationOpen,
} from './state.ts';

export interface CardButton {
  hit: CardActionHit;
  label: string;
  width: number;
}

const RECALL_LABEL = '主动回想';

export function cardActionButtons(
  nodeId: number,
  state: CardUiState,
  pageIndex: number,
  recallAllowed: boolean,
): CardButton[] {
  const buttons = [labelled('play-deck', '全卡播放'), labelled('play-page', '单页播放')];
  if (recallAllowed) buttons.push({ hit: 'recall', label: RECALL_LABEL, width: recallButtonWidth() });
  buttons.push(
    labelled('animation', animationButtonLabel(nodeId, pageIndex, state)),
    labelled('narration', isNarrationOpen(nodeId, state) ? '口播稿 ▾' : '口播稿 ▸'),
  );
  return buttons.filter(({ hit }) => state.cardActions.includes(hit));
}

function animationButtonLabel(nodeId: number, pageIndex: number, state: CardUiState): string {
  if (isCardAnimPending(nodeId, pageIndex, state)) return '动画制作中';
  return isCardAnimReady(nodeId, pageIndex, state) ? '重做动画' : '动画演示';
}

function labelled(hit: CardActionHit, label: string): CardButton {
  return { hit, label, width: actionButtonWidth(label) };
}

export function actionButtonWidth(label: string): number {
  return Math.max(BUTTON_MIN_WIDTH, measureTextWidth(label, BUTTON_FONT) + 2 * BUTTON_TEXT_PAD);
}

function recallButtonWidth(): number {
  return Math.max(
    BUTTON_MIN_WIDTH,
    RECALL_ICON_ROOM + measureTextWidth(RECALL_LABEL, BUTTON_FONT) + BUTTON_TEXT_PAD,
  );
}

export function wrapButtonRows(buttons: CardButton[], maxWidth: number): CardButton[][] {
  const rows: CardButton[][] = [];
  for (const button of buttons) {
    const row = rows.at(-1);
    if (row && buttonRowWidth(row) + BUTTON_GAP + button.width <= maxWidth) row.push(button);
    else rows.push([button]);
  }
  return rows;
}

export function buttonRowWidth(row: CardButton[]): number {
  return row.reduce((sum, button) => sum + button.width, 0) + BUTTON_GAP * (row.length - 1);
}

/** Always leaves room for the recall button, so that a card keeps its height when it is selected. */
export function actionRowsHeight(
  nodeId: number,
  state: CardUiState,
  pageIndex: number,
  cardWidth: number,
): number {
  const rows = wrapButtonRows(cardActionButtons(nodeId, state, pageIndex, true), buttonRoom(cardWidth));
  return rows.length > 0 ? rows.length * PILL_HEIGHT + ACTION_ROWS_EXTRA : 0;
}

export function buttonRoom(cardWidth: number): number {
  return cardWidth - 2 * CARD_PAD_X - 2 * PILL_PAD;
}
