/**
 * Cards seen from so far that nobody can read them: bars stand for their lines of text. All are painted with a few
 * strokes together, since a map of thousands lies in view then.
 */
import type { MindmapNode } from '../../../shared/records/mindmap.ts';
import type { Rect } from '../engine/geometry.ts';
import type { TextLine } from '../text/lines.ts';
import { activeCanvasTheme, type CanvasTheme, titleInkForLevel } from '../theme.ts';
import { strokeWith } from './controls.ts';
import {
  CARD_PAD_X,
  CARD_PAD_Y,
  CARD_RADIUS,
  CONTENT_LINE_HEIGHT,
  TITLE_CONTENT_GAP,
  TITLE_LINE_HEIGHT,
} from './metrics.ts';
import type { CardMeasure } from './model.ts';

/** Below this zoom a title is less than four pixels high. */
export const DISTANT_ZOOM = 0.25;

const TITLE_BAR = 7;
const CONTENT_BAR = 5;
/** As dark as text of that size looks. */
const BAR_OPACITY = 0.5;

interface DistantCard {
  node: MindmapNode;
  measure: CardMeasure;
  box: Rect;
}

export function drawDistantCards(context: CanvasRenderingContext2D, cards: readonly DistantCard[]): void {
  const theme = activeCanvasTheme();
  context.beginPath();
  for (const { box } of cards) context.roundRect(box.x, box.y, box.w, box.h, CARD_RADIUS);
  context.fillStyle = theme.cardBg;
  context.fill();
  strokeWith(context, theme.cardBorder, 1);

  const opacity = context.globalAlpha;
  context.globalAlpha = opacity * BAR_OPACITY;
  for (const [ink, group] of byTitleInk(cards, theme)) {
    context.beginPath();
    for (const { measure, box } of group) {
      addBars(context, measure.titleLines, box.x, box.y + CARD_PAD_Y, TITLE_LINE_HEIGHT, TITLE_BAR);
    }
    context.fillStyle = ink;
    context.fill();
  }
  context.beginPath();
  for (const { measure, box } of cards) {
    const top = box.y + CARD_PAD_Y + measure.titleHeight + TITLE_CONTENT_GAP;
    addBars(context, measure.contentLines, box.x, top, CONTENT_LINE_HEIGHT, CONTENT_BAR);
  }
  context.fillStyle = theme.bodyInk;
  context.fill();
  context.globalAlpha = opacity;
}

function byTitleInk(cards: readonly DistantCard[], theme: CanvasTheme): Map<string, DistantCard[]> {
  const groups = new Map<string, DistantCard[]>();
  for (const card of cards) {
    const ink = titleInkForLevel(theme, card.node.level);
    const group = groups.get(ink);
    if (group) group.push(card);
    else groups.set(ink, [card]);
  }
  return groups;
}

function addBars(
  context: CanvasRenderingContext2D,
  lines: readonly TextLine[],
  x: number,
  y: number,
  lineHeight: number,
  height: number,
): void {
  let top = y + (lineHeight - height) / 2;
  for (const line of lines) {
    context.rect(x + CARD_PAD_X, top, line.width, height);
    top += lineHeight;
  }
}
