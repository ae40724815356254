/** What lies under a point. Points are CSS pixels from the canvas's top-left corner; all edges count as inside. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { isFinger } from '../../ui/finger.ts';
import { cardTextRegions } from '../card/areas.ts';
import {
  askBubbleRect,
  COLLAPSE_RADIUS,
  flashcardPillRect,
  masteryDotCircle,
  sourceIconRect,
} from '../card/badges.ts';
import type { TextRegion } from '../card/model.ts';
import { cardPagerLayout } from '../card/pager.ts';
import type { CardActionHit } from '../card/state.ts';
import type { CardExtras } from '../engine/cardExtras.ts';
import type { SceneCard } from '../engine/scene.ts';
import {
  distance,
  inRect,
  type Point,
  type Rect,
  rightMiddle,
  toScreenPoint,
  toWorldPoint,
  type View,
} from '../geometry.ts';
import type { Caret } from '../markdown/model.ts';
import { caretAtPoint } from '../markdown/selection.ts';
import type { CanvasState } from '../stores.ts';

export type CardControl = 'prev' | 'next' | CardActionHit;

/** What is on the screen: the drawn cards in map order, how the user sees them, and what is shown on them. */
export interface Shown {
  cards: ReadonlyMap<string, SceneCard>;
  state: Readonly<CanvasState>;
  extras: Readonly<CardExtras>;
}

/** Slack around a card's text, in world units; none above it. */
const TEXT_HIT_SLOP = 8;
/** How far from the collapse button a press still folds, in screen pixels. */
const COLLAPSE_REACH = 14;
const COLLAPSE_FINGER_REACH = 20;
const MASTERY_DOT_SLOP = 8;
/** Around what is small, in world units. */
const FINGER_SLOP = 8;

/** Whether a press means a small thing: a finger lands beside it as often as on it. */
function means(point: Point, { x, y, w, h }: Rect): boolean {
  const slop = isFinger() ? FINGER_SLOP : 0;
  return inRect(point, { x: x - slop, y: y - slop, w: w + 2 * slop, h: h + 2 * slop });
}

/** The node as drawn: a card on its way is hit where it is seen. */
function drawnNode({ node, box }: SceneCard): LightNode {
  return box.x === node.pos_x && box.y === node.pos_y ? node : { ...node, pos_x: box.x, pos_y: box.y };
}

/** The topmost card for which the test holds. */
export function topmostCard(cards: Shown['cards'], test: (card: SceneCard) => boolean): SceneCard | null {
  let found: SceneCard | null = null;
  for (const card of cards.values()) if (test(card)) found = card;
  return found;
}

export function hitTestNode(x: number, y: number, { cards, state }: Shown): SceneCard | null {
  const point = toWorldPoint(x, y, state);
  const reach = isFinger() ? COLLAPSE_FINGER_REACH / Math.max(state.zoom, 0.5) : COLLAPSE_RADIUS;
  return topmostCard(
    cards,
    (card) =>
      inRect(point, card.box) || (card.hasChildren && distance(point, rightMiddle(card.box)) <= reach),
  );
}

export function hitCollapseToggle(x: number, y: number, card: SceneCard, view: View): boolean {
  const button = rightMiddle(card.box);
  const reach = isFinger() ? COLLAPSE_FINGER_REACH : COLLAPSE_REACH;
  return card.hasChildren && distance({ x, y }, toScreenPoint(button.x, button.y, view)) <= reach;
}

/** Only selected cards show how many flashcards they have. */
export function hitTestFlashcardBadge(
  x: number,
  y: number,
  { cards, state, extras }: Shown,
): SceneCard | null {
  const point = toWorldPoint(x, y, state);
  for (const id of state.selectedNodeIds) {
    const card = cards.get(id);
    const pill =
      card && flashcardPillRect(drawnNode(card), card.measure, extras.flashcardCounts.get(id) ?? 0);
    if (pill && means(point, pill)) return card;
  }
  return null;
}

export function hitTestNodeControl(
  x: number,
  y: number,
  card: SceneCard,
  { state, extras }: Shown,
): CardControl | null {
  const page = extras.renderedPageOf(card.id);
  const recallAllowed = extras.isRecallAllowed(card.id);
  const pager = cardPagerLayout(drawnNode(card), card.measure, extras.render, page, recallAllowed);
  if (!pager) return null;
  const point = toWorldPoint(x, y, state);
  if (pager.prevBtn && means(point, pager.prevBtn)) return 'prev';
  if (pager.nextBtn && means(point, pager.nextBtn)) return 'next';
  const action =
    pager.actions.find(({ rect }) => inRect(point, rect)) ??
    pager.actions.find(({ rect }) => means(point, rect));
  return action?.hit ?? null;
}

export function hitTestMasteryDot(x: number, y: number, { cards, state, extras }: Shown): SceneCard | null {
  if (extras.nodeMastery.size === 0) return null;
  const point = toWorldPoint(x, y, state);
  for (const card of cards.values()) {
    if (!extras.nodeMastery.has(card.id)) continue;
    const dot = masteryDotCircle(drawnNode(card));
    if (distance(point, dot) <= dot.radius + MASTERY_DOT_SLOP / state.zoom) return card;
  }
  return null;
}

export function hitTestSourceBadge(x: number, y: number, { cards, state }: Shown): SceneCard | null {
  const point = toWorldPoint(x, y, state);
  return topmostCard(cards, (card) => {
    const icon = card.node.source_doc && sourceIconRect(drawnNode(card), card.measure);
    return icon ? means(point, icon) : false;
  });
}

export function hitAskBubble(x: number, y: number, { cards, state, extras }: Shown): boolean {
  const selection = extras.textSelection;
  const card = selection && cards.get(selection.nodeId);
  const bubble = card && askBubbleRect(drawnNode(card), card.measure, selection);
  return bubble ? means(toWorldPoint(x, y, state), bubble) : false;
}

interface TextHit {
  region: TextRegion;
  caret: Caret;
}

export function hitTestText(
  x: number,
  y: number,
  openCard: SceneCard,
  { state, extras }: Shown,
): TextHit | null {
  const point = toWorldPoint(x, y, state);
  const page = extras.renderedPageOf(openCard.id);
  for (const region of cardTextRegions(drawnNode(openCard), openCard.measure, page)) {
    const reach = {
      x: region.x - TEXT_HIT_SLOP,
      y: region.y,
      w: region.w + 2 * TEXT_HIT_SLOP,
      h: region.h + TEXT_HIT_SLOP,
    };
    const caret = inRect(point, reach) && caretIn(region, point);
    if (caret) return { region, caret };
  }
  return null;
}

export function caretIn({ layout, x, y, w }: TextRegion, point: Point): Caret | null {
  return caretAtPoint(layout, x, y, x + w, point.x, point.y);
}
