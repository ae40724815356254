/**
 * Cards seen from so far that nobody can read them: bars stand for their lines of text. All are painted with a few
 * strokes together, since a map of thousands lies in view then.
 */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { strokeWith } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import type { TextLine } from '../text/lines.ts';
import { activeCanvasTheme, type CanvasTheme, titleInkForLevel } from '../theme.ts';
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
  node: LightNode;
  measure: CardMeasure;
  box: Rect;
}

export function drawDistantCards(context: CanvasRenderingContext2D, cards: readonly DistantCard[]): void {
  const theme = activeCanvasTheme();
  context.beginPath();
  for (const card of cards) {
    const { x, y, w, h } = card.box;
    context.roundRect(x, y, w, h, CARD_RADIUS * scaleOf(card));
  }
  context.fillStyle = theme.cardBg;
  context.fill();
  strokeWith(context, theme.cardBorder, 1);

  const opacity = context.globalAlpha;
  context.globalAlpha = opacity * BAR_OPACITY;
  for (const [ink, group] of byTitleInk(cards, theme)) {
    context.beginPath();
    for (const card of group) {
      addBars(context, card, card.measure.titleLines, CARD_PAD_Y, TITLE_LINE_HEIGHT, TITLE_BAR);
    }
    context.fillStyle = ink;
    context.fill();
  }
  context.beginPath();
  for (const card of cards) {
    const { contentLines, titleHeight } = card.measure;
    const top = CARD_PAD_Y + titleHeight + TITLE_CONTENT_GAP;
    addBars(context, card, contentLines, top, CONTENT_LINE_HEIGHT, CONTENT_BAR);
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

/** A card that comes out of its parent, or goes back into it, is smaller than it will be. */
function scaleOf({ measure, box }: DistantCard): number {
  return box.w / measure.width;
}

/** `top` is where the lines begin below the card's upper edge. */
function addBars(
  context: CanvasRenderingContext2D,
  card: DistantCard,
  lines: readonly TextLine[],
  top: number,
  lineHeight: number,
  height: number,
): void {
  const { x, y } = card.box;
  const scale = scaleOf(card);
  for (const [index, line] of lines.entries()) {
    const lineTop = top + index * lineHeight + (lineHeight - height) / 2;
    context.rect(x + CARD_PAD_X * scale, y + lineTop * scale, line.width * scale, height * scale);
  }
}
