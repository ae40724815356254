/** The small things around a card: where each lies, for painting and for the pointer, and how it looks. */
import type { MasteryState } from '../../../shared/records/flashcard.ts';
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { RECALLED_AT } from '../../../shared/records/recall.ts';
import { circlePath, roundRectPath, strokeWith } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import type { TextSelection } from '../markdown/model.ts';
import { selectionBounds } from '../markdown/selection.ts';
import { measureTextWidth } from '../text/width.ts';
import { activeCanvasTheme } from '../theme.ts';
import { actionButtonWidth } from './buttons.ts';
import { drawLabelButton } from './controls.ts';
import { BADGE_FONT, BUTTON_FONT } from './metrics.ts';
import type { CardMeasure } from './model.ts';
import { selectedRegion } from './textSelection.ts';

type Context = CanvasRenderingContext2D;

const MASTERY_COLORS: Partial<Record<MasteryState, string>> = {
  strong: '#10B981',
  growing: '#F59E0B',
  weak: '#EF4444',
  unpracticed: '#60A5FA',
};
const MASTERY_DOT_RADIUS = 5;

const GOOD_SCORE_COLOR = '#10B981';
const LOW_SCORE_COLOR = '#F59E0B';

export const COLLAPSE_RADIUS = 7;
const SOURCE_RADIUS = 8;
const PILL_PAD_X = 8;
const PILL_HEIGHT = 18;
const PILL_RIGHT = 10;
const ASK_LABEL = '追问';
const ASK_HEIGHT = 22;
const ASK_GAP = 4;

export function recallScoreText(score: number | null): string {
  return score === null ? '' : `${score} 分`;
}

export function recallScoreColor(score: number): string {
  return score >= RECALLED_AT ? GOOD_SCORE_COLOR : LOW_SCORE_COLOR;
}

export function masteryDotCircle(node: LightNode): { x: number; y: number; radius: number } {
  return { x: node.pos_x, y: node.pos_y, radius: MASTERY_DOT_RADIUS };
}

export function drawMasteryDot(context: Context, node: LightNode, state: MasteryState): void {
  const color = MASTERY_COLORS[state];
  if (!color) return;
  const { x, y, radius } = masteryDotCircle(node);
  circlePath(context, x, y, radius);
  context.fillStyle = color;
  context.fill();
  strokeWith(context, activeCanvasTheme().badgeRing, 1.4);
}

/** On the right edge, where the lines to the children start. */
export function drawCollapseButton(context: Context, node: LightNode, measure: CardMeasure): void {
  const theme = activeCanvasTheme();
  const x = node.pos_x + measure.width;
  const y = node.pos_y + measure.height / 2;
  drawDisc(context, x, y, COLLAPSE_RADIUS, theme.collapseBtnBg);
  context.beginPath();
  context.moveTo(x - 3, y);
  context.lineTo(x + 3, y);
  if (node.collapsed) {
    context.moveTo(x, y - 3);
    context.lineTo(x, y + 3);
  }
  strokeWith(context, theme.collapseBtnInk, 1.5);
}

function drawDisc(context: Context, x: number, y: number, radius: number, fill: string): void {
  circlePath(context, x, y, radius);
  context.fillStyle = fill;
  context.fill();
  strokeWith(context, activeCanvasTheme().cardBorder, 1);
}

export function sourceIconRect(node: LightNode, measure: CardMeasure): Rect | null {
  if (!node.source_doc) return null;
  return {
    x: node.pos_x + measure.width - 2 - SOURCE_RADIUS,
    y: node.pos_y + measure.height + 10 - SOURCE_RADIUS,
    w: 2 * SOURCE_RADIUS,
    h: 2 * SOURCE_RADIUS,
  };
}

/** A link of a chain: two bows that face each other. */
export function drawSourceIcon(context: Context, rect: Rect): void {
  const x = rect.x + SOURCE_RADIUS;
  const y = rect.y + SOURCE_RADIUS;
  drawDisc(context, x, y, SOURCE_RADIUS, activeCanvasTheme().sourceIconBg);
  context.beginPath();
  for (const side of [-1, 1]) {
    context.moveTo(x + 1.5 * side, y - 3.5);
    context.bezierCurveTo(x + 5.5 * side, y - 3.5, x + 5.5 * side, y + 3.5, x + 1.5 * side, y + 3.5);
  }
  context.lineCap = 'round';
  strokeWith(context, activeCanvasTheme().mdMuted, 1.6);
}

export function flashcardPillText(count: number): string {
  return `闪卡 ${count > 99 ? '99+' : count}`;
}

/** Astride the top edge of the card. */
export function flashcardPillRect(node: LightNode, measure: CardMeasure, count: number): Rect | null {
  if (count <= 0) return null;
  const w = measureTextWidth(flashcardPillText(count), BADGE_FONT) + 2 * PILL_PAD_X;
  return {
    x: node.pos_x + measure.width - PILL_RIGHT - w,
    y: node.pos_y - PILL_HEIGHT / 2,
    w,
    h: PILL_HEIGHT,
  };
}

export function drawFlashcardPill(context: Context, rect: Rect, text: string, selected: boolean): void {
  const theme = activeCanvasTheme();
  const fill = selected ? theme.flashcard : theme.pillBg;
  const ink = selected ? theme.flashcardInk : theme.flashcard;
  drawLabelButton(context, rect, text, fill, ink, BADGE_FONT, null, rect.h / 2);
  roundRectPath(context, rect.x, rect.y, rect.w, rect.h, rect.h / 2);
  strokeWith(context, theme.flashcard, 1.2);
}

/** Below the end of the selected text, or above its last lines when the card ends there. */
export function askBubbleRect(node: LightNode, measure: CardMeasure, selection: TextSelection): Rect | null {
  const found = selectedRegion(node, measure, selection);
  const selected = found && selectionBounds(found.region.layout, found.range);
  if (!selected) return null;
  const { region } = found;

  const w = actionButtonWidth(ASK_LABEL);
  const cardRight = node.pos_x + measure.width;
  const cardBottom = node.pos_y + measure.height;
  const x = Math.min(region.x + selected.x + selected.w, cardRight - w);
  const below = region.y + selected.y + selected.h + ASK_GAP;
  const above = region.y + selected.y - ASK_HEIGHT - ASK_GAP;
  const y = below + ASK_HEIGHT > cardBottom ? above : below;
  return { x, y, w, h: ASK_HEIGHT };
}

export function drawAskBubble(context: Context, rect: Rect): void {
  const theme = activeCanvasTheme();
  drawLabelButton(context, rect, ASK_LABEL, theme.askBg, theme.askInk, BUTTON_FONT, null, rect.h / 2);
}
