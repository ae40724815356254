/** Paints the buttons of an open card. */
import { clearShadow, roundRectPath, strokeWith } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import { activeCanvasTheme } from '../theme.ts';
import { BUTTON_FONT, PAGER_BUTTON_SIZE, RECALL_ICON_ROOM } from './metrics.ts';
import type { PagerAction, PagerLayout } from './pager.ts';
import { type CardUiState, isCardAnimPending, isCardAnimReady, isNarrationOpen } from './state.ts';

type Context = CanvasRenderingContext2D;

const BUTTON_RADIUS = 12;
const PAGER_RADIUS = 8;
const TICK_WIDTH = 6;
const CURRENT_TICK_WIDTH = 15;
const TICK_HEIGHT = 2;
const CURRENT_TICK_HEIGHT = 3;
const TICK_GAP = 6;
const TRACK_MARGIN = 12;
const RECALL_ICON_X = 15;

/**
 * The arrows are missing when the bar has no height, so a deck of one page paints nothing here.
 * The caller must hand in an index within the deck, as drawDeck does: one past the end would light
 * no tick and leave the next arrow enabled.
 */
export function drawPageBar(
  context: Context,
  pager: PagerLayout,
  pageCount: number,
  pageIndex: number,
): void {
  const { bar, prevBtn, nextBtn } = pager;
  if (!prevBtn || !nextBtn) return;
  drawPagerArrow(context, prevBtn, -1, pageIndex === 0);
  drawPagerArrow(context, nextBtn, 1, pageIndex === pageCount - 1);
  const theme = activeCanvasTheme();
  const middle = bar.y + bar.h / 2;
  // The ticks get what the two arrows and a margin beside each leave free. A bar of 648 units
  // leaves 648 − 2 × (26 + 12) = 572.
  const track = {
    x: prevBtn.x + PAGER_BUTTON_SIZE + TRACK_MARGIN,
    w: bar.w - 2 * (PAGER_BUTTON_SIZE + TRACK_MARGIN),
  };
  for (const [page, tick] of pageTicks(track, pageCount, pageIndex).entries()) {
    const isCurrent = page === pageIndex;
    const height = isCurrent ? CURRENT_TICK_HEIGHT : TICK_HEIGHT;
    // Each tick is centred on the middle of the bar, so the higher current one grows evenly up and
    // down. Half the height as radius makes the ends round.
    roundRectPath(context, tick.x, middle - height / 2, tick.w, height, height / 2);
    context.fillStyle = isCurrent ? theme.tickOn : theme.tickOff;
    context.fill();
  }
}

/** Side by side in the middle of the track, or each in an equal share of it when they don't all fit. */
export function pageTicks(
  track: { x: number; w: number },
  pageCount: number,
  pageIndex: number,
): { x: number; w: number }[] {
  // On a card so narrow that the arrows take up the whole bar there is no tick at all.
  if (track.w <= 0) return [];
  const widths = Array.from({ length: pageCount }, (_, page) =>
    page === pageIndex ? CURRENT_TICK_WIDTH : TICK_WIDTH,
  );
  // Three pages need 15 + 6 + 6 for the ticks and 2 × 6 for the gaps, 39 in all. On a track of 572
  // they begin 266.5 from its left end.
  const natural = widths.reduce((sum, width) => sum + width, 0) + TICK_GAP * (pageCount - 1);
  if (natural > track.w) {
    const slot = track.w / pageCount;
    return widths.map((width, page) => {
      // A hundred pages on a track of 572 get slots of 5.72, so every tick shrinks to 3.72, also
      // the current one, which then stands out by its height and colour alone. No tick gets
      // narrower than 2, however small its slot.
      const w = Math.min(width, Math.max(2, slot - 2));
      return { x: track.x + slot * page + (slot - w) / 2, w };
    });
  }
  let x = track.x + (track.w - natural) / 2;
  return widths.map((w) => {
    const tick = { x, w };
    x += w + TICK_GAP;
    return tick;
  });
}

function drawPagerArrow(context: Context, rect: Rect, direction: -1 | 1, disabled: boolean): void {
  const theme = activeCanvasTheme();
  roundRectPath(context, rect.x, rect.y, rect.w, rect.h, PAGER_RADIUS);
  context.fillStyle = disabled ? theme.disabledBg : theme.pagerBg;
  context.fill();
  if (!disabled) strokeWith(context, theme.pagerBorder, 1);
  const x = rect.x + rect.w / 2;
  const y = rect.y + rect.h / 2;
  context.beginPath();
  // The direction mirrors the arrow about the button's centre: for −1 the tip lies 3 to the left
  // and both ends 2.6 to the right.
  context.moveTo(x - 2.6 * direction, y - 4.2);
  context.lineTo(x + 3 * direction, y);
  context.lineTo(x - 2.6 * direction, y + 4.2);
  context.lineCap = 'round';
  context.lineJoin = 'round';
  strokeWith(context, disabled ? theme.disabledInk : theme.pagerInk, 1.8);
}

/**
 * All pills are painted before the first button, since the buttons lie on them.
 */
export function drawActionPills(
  context: Context,
  pager: PagerLayout,
  nodeId: number,
  state: CardUiState,
  pageIndex: number,
): void {
  const theme = activeCanvasTheme();
  for (const { x, y, w, h } of pager.pills) {
    roundRectPath(context, x, y, w, h, h / 2);
    context.shadowColor = theme.pillShadow;
    context.shadowBlur = 8;
    context.shadowOffsetY = 1;
    context.fillStyle = theme.pillBg;
    context.fill();
    // The shadow belongs to the fill alone. Left on, it would also fall from the border and from
    // the buttons painted next.
    clearShadow(context);
    strokeWith(context, theme.pillBorder, 1);
  }
  for (const action of pager.actions) drawAction(context, action, nodeId, state, pageIndex);
}

function drawAction(
  context: Context,
  { hit, label, rect }: PagerAction,
  nodeId: number,
  state: CardUiState,
  pageIndex: number,
): void {
  const theme = activeCanvasTheme();
  switch (hit) {
    case 'play-deck':
      drawLabelButton(context, rect, label, theme.priBg, theme.priInk);
      break;
    case 'play-page':
      // No fill, only a border. The font is spelled out just to reach the border parameter behind
      // it.
      drawLabelButton(context, rect, label, null, theme.ghostPriInk, BUTTON_FONT, theme.ghostPriBorder);
      break;
    case 'recall':
      drawRecallButton(context, rect, label);
      break;
    case 'animation': {
      const isReady = isCardAnimReady(nodeId, pageIndex, state);
      const ink = isReady ? theme.animDoneInk : theme.ghostInk;
      drawLabelButton(context, rect, label, isReady ? theme.animDoneBg : theme.ghostBg, ink);
      // A pending animation adds a ring on top of the button, which is why the button is painted
      // first.
      if (!isCardAnimPending(nodeId, pageIndex, state)) break;
      roundRectPath(context, rect.x, rect.y, rect.w, rect.h, BUTTON_RADIUS);
      strokeWith(context, theme.ghostPriBorder, 1.5);
      break;
    }
    case 'narration': {
      const isOpen = isNarrationOpen(nodeId, state);
      const ink = isOpen ? theme.narrationOpenInk : theme.ghostInk;
      drawLabelButton(context, rect, label, isOpen ? theme.narrationOpenBg : theme.ghostBg, ink);
    }
  }
}

/**
 * Fill and border can each be left out with null. The label is neither measured nor shortened, so
 * the rectangle must already be wide enough for it.
 */
export function drawLabelButton(
  context: Context,
  rect: Rect,
  label: string,
  fill: string | null,
  ink: string,
  font = BUTTON_FONT,
  border: string | null = null,
  radius = BUTTON_RADIUS,
): void {
  const { x, y, w, h } = rect;
  if (fill) {
    roundRectPath(context, x, y, w, h, radius);
    context.fillStyle = fill;
    context.fill();
  }
  if (border) {
    // Half a unit inwards, so that a line one unit wide ends exactly at the edge of the rectangle
    // and not outside it.
    roundRectPath(context, x + 0.5, y + 0.5, w - 1, h - 1, radius);
    strokeWith(context, border, 1);
  }
  context.font = font;
  context.fillStyle = ink;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText(label, x + w / 2, y + h / 2 + 1);
}

function drawRecallButton(context: Context, rect: Rect, label: string): void {
  const theme = activeCanvasTheme();
  // The icon reaches 5 to either side of this point, from 10 to 20 behind the left edge. The label
  // starts at 25, left-aligned, so the two can't meet whatever the label's length.
  const x = rect.x + RECALL_ICON_X;
  const y = rect.y + rect.h / 2;
  roundRectPath(context, rect.x, rect.y, rect.w, rect.h, BUTTON_RADIUS);
  context.fillStyle = theme.recallBg;
  context.fill();
  strokeWith(context, theme.recall, 1.2);

  context.beginPath();
  context.moveTo(x - 5, y);
  // With both control points 6 above the ends, the arch itself rises to 4.5.
  context.bezierCurveTo(x - 5, y - 6, x + 5, y - 6, x + 5, y);
  context.moveTo(x - 3.5, y + 2);
  context.lineTo(x + 3.5, y + 2);
  context.lineCap = 'round';
  strokeWith(context, theme.recall, 1.4);

  context.font = BUTTON_FONT;
  context.fillStyle = theme.recall;
  context.textAlign = 'left';
  context.textBaseline = 'middle';
  context.fillText(label, rect.x + RECALL_ICON_ROOM, y + 1);
}
