/** Paints one card with everything on it, in world units. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { clearShadow, roundRectPath, strokeWith } from '../brush.ts';
import { drawChart } from '../chart/chart.ts';
import type { Rect } from '../geometry.ts';
import type { CaretRange, MarkdownLayout, TextRegionKind, TextSelection } from '../markdown/model.ts';
import { paintMarkdownDocument } from '../markdown/paint.ts';
import { normalizeSelection } from '../markdown/selection.ts';
import { baselineIn, fontSizeOf } from '../text/baseline.ts';
import type { TextLine } from '../text/lines.ts';
import { activeCanvasTheme, titleInkForLevel } from '../theme.ts';
import { narrationBoxRect, pageOf, slideFrameRect, slideInnerRect } from './areas.ts';
import {
  drawCollapseButton,
  drawFlashcardPill,
  drawSourceIcon,
  flashcardPillRect,
  flashcardPillText,
  recallScoreColor,
  recallScoreText,
  sourceIconRect,
} from './badges.ts';
import { drawActionPills, drawPageBar } from './controls.ts';
import {
  ANIM_BAND_HEIGHT,
  BADGE_FONT,
  BAND_GAP,
  CARD_PAD_X,
  CARD_PAD_Y,
  CARD_RADIUS,
  CONTENT_FONT,
  CONTENT_LINE_HEIGHT,
  NARRATION_HEADER,
  NARRATION_PAD,
  RECALL_SCORE_GAP,
  SIM_BAND_HEIGHT,
  TITLE_CONTENT_GAP,
  TITLE_FONT,
  TITLE_LINE_HEIGHT,
} from './metrics.ts';
import type { CardMeasure, ExpandedCardMeasure } from './model.ts';
import { cardPagerLayout } from './pager.ts';
import { drawCardShadow } from './shadow.ts';
import { type CardUiState, isCardAnimReady } from './state.ts';

type Context = CanvasRenderingContext2D;

/**
 * Worked out once, since line height and font are fixed.
 */
const TITLE_BASELINE = baselineIn(TITLE_LINE_HEIGHT, fontSizeOf(TITLE_FONT));
const CONTENT_BASELINE = baselineIn(CONTENT_LINE_HEIGHT, fontSizeOf(CONTENT_FONT));

/** What of an open card's deck is shown. */
interface DeckView {
  /**
   * May lie past the end of the deck. It is brought into range by drawDeck before it is used to
   * pick a page.
   */
  pageIndex: number;
  selection: TextSelection | null;
  recallAllowed: boolean;
  /** The step of the narration whose phrases are lit, and the labels of the chart that it has reached; −1 for all. */
  revealStep: number;
  chartReveal: number;
}

interface CardView extends DeckView {
  selected: boolean;
  hovered: boolean;
  highlighted: boolean;
  isDropTarget: boolean;
  showCollapse: boolean;
  flashcardCount: number;
}

/**
 * The order is that of the layers: the halo lies behind the body, texts and deck on it, and the
 * badges on top of everything. The measure must belong to this node in its present state, because
 * no size is worked out anew here.
 */
export function drawNodeCard(
  context: Context,
  node: LightNode,
  measure: CardMeasure,
  state: CardUiState,
  view: CardView,
): void {
  const { selected, highlighted, flashcardCount } = view;
  const card: Rect = { x: node.pos_x, y: node.pos_y, w: measure.width, h: measure.height };
  if (view.isDropTarget) drawDropHalo(context, card);
  // A highlighted card gets no selection ring or glow, as the highlight's own ring takes their
  // place.
  drawBody(context, card, selected && !highlighted, view.hovered);
  if (highlighted) drawHighlight(context, card);
  drawTexts(context, node, measure);

  if (measure.isExpanded) drawDeck(context, node, measure, state, view);

  if (view.showCollapse) drawCollapseButton(context, node, measure);
  const sourceIcon = sourceIconRect(node, measure);
  if (sourceIcon) drawSourceIcon(context, sourceIcon);
  // The flashcard count shows only on a selected card, and only if there is a rectangle for it.
  const pill = selected && flashcardPillRect(node, measure, flashcardCount);
  if (pill) drawFlashcardPill(context, pill, flashcardPillText(flashcardCount), true);
}

/** Everything on an open card below its title and summary. */
export function drawDeck(
  context: Context,
  node: LightNode,
  measure: ExpandedCardMeasure,
  state: CardUiState,
  shown: DeckView,
): void {
  const pager = cardPagerLayout(node, measure, state, shown.pageIndex, shown.recallAllowed);
  // There is no pager when the deck has no slides. Going on would turn the index below into −1 and
  // find no page to paint.
  if (!pager) return;
  // All that follows looks up lists with one entry for each slide, so it gets a copy of the view
  // whose index is within them.
  const view = { ...shown, pageIndex: Math.min(shown.pageIndex, measure.descriptionPageCount - 1) };
  drawPageBar(context, pager, measure.descriptionPageCount, view.pageIndex);
  drawActionPills(context, pager, node.id, state, view.pageIndex);
  drawSlide(context, node, measure, state, view);
  drawNarration(context, node, measure, view);
}

/**
 * The corner radius grows along with the outline, which keeps it parallel to the card's edge: 4
 * units outside, the radius is 18 instead of 14.
 */
function grownPath(context: Context, { x, y, w, h }: Rect, by: number): void {
  roundRectPath(context, x - by, y - by, w + 2 * by, h + 2 * by, CARD_RADIUS + by);
}

function drawDropHalo(context: Context, card: Rect): void {
  const theme = activeCanvasTheme();
  grownPath(context, card, 4);
  context.shadowColor = theme.dropBorder;
  context.shadowBlur = 18;
  context.fillStyle = theme.dropSoft;
  context.fill();
  // Without this the dashed line would cast the shadow a second time.
  clearShadow(context);
  context.setLineDash([6, 3]);
  strokeWith(context, theme.dropBorder, 2.5);
  // The dashes stay set on the context until they are taken back, and would otherwise show in the
  // card's border, which is stroked next.
  context.setLineDash([]);
}

/**
 * Selection goes before hovering, both in the ring and in the shadow, which becomes a glow without
 * offset.
 */
function drawBody(context: Context, card: Rect, selected: boolean, hovered: boolean): void {
  const theme = activeCanvasTheme();
  drawCardShadow(
    context,
    card,
    selected
      ? { color: theme.selectGlow, blur: 12, offsetY: 0 }
      : { color: theme.cardShadow, blur: 6, offsetY: 2 },
  );
  grownPath(context, card, 0);
  context.fillStyle = theme.cardBg;
  context.fill();
  if (selected) strokeWith(context, theme.selectRing, 2.5);
  else strokeWith(context, hovered ? theme.hoverRing : theme.cardBorder, 1);
}

/** A ring and a tag on a card that the AI has changed. */
function drawHighlight(context: Context, card: Rect): void {
  const theme = activeCanvasTheme();
  grownPath(context, card, 2.5);
  context.shadowColor = theme.highlightGlow;
  context.shadowBlur = 16;
  // The shadow is meant for the ring itself here, which gives it its glow. It is cleared before
  // the tag is painted.
  strokeWith(context, theme.highlight, 3);
  clearShadow(context);

  // Astride the ring, where it leaves the title free.
  const x = card.x - 2.5;
  // The tag is 14 high, so 7 above the line of the ring puts half of it on either side.
  const y = card.y - 2.5 - 7;
  context.beginPath();
  // The outline runs clockwise from behind the upper left corner. It comes to a point in the
  // middle of the right side, 32 from the left, and both left corners are rounded by 4.
  context.moveTo(x + 4, y);
  context.lineTo(x + 26, y);
  context.lineTo(x + 32, y + 7);
  context.lineTo(x + 26, y + 14);
  context.lineTo(x + 4, y + 14);
  context.arcTo(x, y + 14, x, y + 10, 4);
  context.lineTo(x, y + 4);
  context.arcTo(x, y, x + 4, y, 4);
  context.closePath();
  context.fillStyle = theme.priBg;
  context.fill();
  context.font = 'bold 9px system-ui, -apple-system, sans-serif';
  context.fillStyle = theme.priInk;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText('AI', x + 15, y + 7.5);
}

/**
 * The lines were broken when the card was measured and are painted as they are. Fonts and line
 * heights must therefore be the same as there, or the text would leave the card.
 */
function drawTexts(context: Context, node: LightNode, measure: CardMeasure): void {
  const theme = activeCanvasTheme();
  const x = node.pos_x + CARD_PAD_X;
  const y = node.pos_y + CARD_PAD_Y;
  context.textAlign = 'left';
  context.textBaseline = 'alphabetic';
  context.font = TITLE_FONT;
  context.fillStyle = titleInkForLevel(theme, node.level);
  drawLines(context, measure.titleLines, x, y + TITLE_BASELINE, TITLE_LINE_HEIGHT);

  context.font = CONTENT_FONT;
  context.fillStyle = theme.bodyInk;
  // The summary starts below all the title lines: two of them, 42 high, put it 46 below the top
  // padding.
  const contentY = y + measure.titleHeight + TITLE_CONTENT_GAP;
  drawLines(context, measure.contentLines, x, contentY + CONTENT_BASELINE, CONTENT_LINE_HEIGHT);

  const firstLine = measure.titleLines[0];
  // The score stands behind the end of the first title line, so without such a line there is no
  // place for it.
  if (node.recall_score === null || !firstLine) return;
  context.font = BADGE_FONT;
  context.fillStyle = recallScoreColor(node.recall_score);
  // The baseline changes from alphabetic to top for the score, which is why it is painted after
  // both texts.
  context.textBaseline = 'top';
  context.fillText(recallScoreText(node.recall_score), x + firstLine.width + RECALL_SCORE_GAP, y + 5);
}

/** `y` is the baseline of the first line. */
function drawLines(context: Context, lines: readonly TextLine[], x: number, y: number, height: number): void {
  for (const [index, line] of lines.entries()) context.fillText(line.text, x, y + index * height);
}

/** The slide's frame with its bands, then its text. */
function drawSlide(
  context: Context,
  node: LightNode,
  measure: ExpandedCardMeasure,
  state: CardUiState,
  view: DeckView,
): void {
  const theme = activeCanvasTheme();
  // There is a frame, because drawDeck has turned back from decks without slides and put the index
  // in range.
  const frame = slideFrameRect(node, measure, view.pageIndex)!;
  roundRectPath(context, frame.x, frame.y, frame.w, frame.h, 10);
  context.fillStyle = theme.slideBg;
  context.fill();

  const inner = slideInnerRect(frame);
  // Moves down past each band that the page has, by its height and the gap below it. These steps
  // must add up to the room that measuring gave the bands, or the text would run out of the frame.
  // A chart band of 210 with an animation and a simulation puts the text 218 + 218 + 28 = 464
  // lower.
  let y = inner.y;
  const chart = measure.chartPages[view.pageIndex];
  if (chart) {
    // The band is wider than the text by its own padding.
    drawChart(context, chart, view.chartReveal, inner.x - (chart.bandWidth - inner.w) / 2, y);
    y += chart.bandHeight + BAND_GAP;
  }
  if (measure.animPages[view.pageIndex]) {
    roundRectPath(context, inner.x, y, inner.w, ANIM_BAND_HEIGHT, 12);
    context.fillStyle = theme.animBandBg;
    context.fill();
    // The band has the same height whether the animation is ready or still being made. Only the
    // label differs, so the text below doesn't jump.
    const label = isCardAnimReady(node.id, view.pageIndex, state) ? '动画演示' : '动画制作中';
    drawBandLabel(context, label, theme.animBandInk, inner.x + 10, y + 6, 'top');
    y += ANIM_BAND_HEIGHT + BAND_GAP;
  }
  if (measure.simPages[view.pageIndex]) {
    roundRectPath(context, inner.x, y, inner.w, SIM_BAND_HEIGHT, 6);
    context.fillStyle = theme.mdImageBg;
    context.fill();
    strokeWith(context, theme.mdImageBorder, 1);
    // The simulation itself doesn't run on the card. This strip only says that it will pop up when
    // the presentation reaches its step.
    const label = '⚙ 交互模拟 · 放映讲到这一步时弹出';
    drawBandLabel(context, label, theme.mdMuted, inner.x + 8, y + SIM_BAND_HEIGHT / 2, 'middle');
    y += SIM_BAND_HEIGHT + BAND_GAP;
  }
  const layout = measure.descriptionPages[view.pageIndex]!;
  const range = selectedRange(view.selection, 'slide', layout);
  // The text starts wherever the last band left off, or at the top of the frame's inner area on a
  // page without bands.
  paintMarkdownDocument(context, layout, inner.x, y, inner.w, range, view.revealStep);
}

/**
 * Sets font, ink, alignment and baseline itself, so it doesn't matter what was painted before.
 */
function drawBandLabel(
  context: Context,
  label: string,
  ink: string,
  x: number,
  y: number,
  baseline: CanvasTextBaseline,
): void {
  context.font = BADGE_FONT;
  context.fillStyle = ink;
  context.textAlign = 'left';
  context.textBaseline = baseline;
  context.fillText(label, x, y);
}

function drawNarration(
  context: Context,
  node: LightNode,
  measure: ExpandedCardMeasure,
  { pageIndex, selection }: DeckView,
): void {
  const box = narrationBoxRect(node, measure, pageIndex);
  const layout = pageOf(measure.narrationPages ?? [], pageIndex);
  // The measure has narration pages only while the box is open, so a closed one ends here.
  if (!box || !layout) return;
  const theme = activeCanvasTheme();
  roundRectPath(context, box.x, box.y, box.w, box.h, 10);
  context.fillStyle = theme.narrationBoxBg;
  context.fill();
  strokeWith(context, theme.narrationBoxBorder, 1);
  const x = box.x + NARRATION_PAD;
  const y = box.y + NARRATION_PAD;
  drawBandLabel(context, '口播稿', theme.narrationOpenInk, x, y, 'top');
  const range = selectedRange(selection, 'narration', layout);
  // The text starts below the heading, and its width leaves out the padding on both sides, as it
  // did when the narration was laid out. No reveal step is passed on, unlike for the slide.
  paintMarkdownDocument(context, layout, x, y + NARRATION_HEADER, box.w - 2 * NARRATION_PAD, range);
}

function selectedRange(
  selection: TextSelection | null,
  region: TextRegionKind,
  layout: MarkdownLayout,
): CaretRange | null {
  // One selection serves the whole card, so the region decides whether the slide or the narration
  // shows it. Without a selection the comparison fails and the result is null.
  return selection?.region === region ? normalizeSelection(layout, selection.anchor, selection.focus) : null;
}
