/** Paints one frame: the grid, then in world units the edges, the cards and what lies on top of them. */
import { roundRectPath } from '../brush.ts';
import { askBubbleRect, drawAskBubble, drawCollapseButton, drawMasteryDot } from '../card/badges.ts';
import { DISTANT_ZOOM, drawDistantCards } from '../card/distant.ts';
import { CARD_RADIUS } from '../card/metrics.ts';
import type { CardMeasure, CollapsedCardMeasure } from '../card/model.ts';
import { drawDeck, drawNodeCard } from '../card/painter.ts';
import { clamp, type Size, worldInView } from '../geometry.ts';
import type { CanvasState } from '../stores.ts';
import type { CardExtras } from './cardExtras.ts';
import type { CelebrationEffect } from './celebration.ts';
import type { Glide } from './glide.ts';
import { drawDropName, drawEdges, drawGrid, drawReorderIndicator } from './links.ts';
import { nodesInViewport, type Scene, type SceneCard } from './scene.ts';

/** Cards a little outside the view are painted too: their glow and badges reach in. */
const CULL_MARGIN = 100;

/** How the cards look at the moment. */
interface Look {
  scene: Scene;
  state: Readonly<CanvasState>;
  extras: Readonly<CardExtras>;
  showMastery: boolean;
}

interface Frame extends Look {
  size: Size;
  glide: Glide;
  celebration: CelebrationEffect;
}

/** Gives the cards that lie in view. */
export function paintFrame(context: CanvasRenderingContext2D, frame: Frame): readonly SceneCard[] {
  const { size, scene, glide, state, celebration } = frame;
  const { zoom, panX, panY } = state;
  drawGrid(context, state, size);
  context.translate(panX, panY);
  context.scale(zoom, zoom);

  const inView = worldInView(state, size);
  const draggedId = state.drag?.nodeId ?? null;
  drawEdges(context, glide.leavingEdges, inView, zoom, draggedId);
  drawEdges(context, scene.edges, inView, zoom, draggedId);

  const cards = nodesInViewport(scene.cards.values(), worldInView(state, size, CULL_MARGIN));
  const distant: SceneCard[] = [];
  const near: SceneCard[] = [];
  for (const card of [...nodesInViewport(glide.leaving, inView), ...cards]) {
    if (card.id === draggedId) continue;
    const seenAt = (zoom * card.box.w) / card.measure.width;
    if (seenAt < DISTANT_ZOOM && isOrdinary(card, state)) distant.push(card);
    else near.push(card);
  }
  drawDistantCards(context, distant);
  for (const card of near) drawCard(context, card, frame);
  // The dragged card lies on top, or it would vanish behind the one that it is dropped on.
  const dragged = scene.cards.get(draggedId ?? '');
  if (dragged) {
    context.globalAlpha = 0.7;
    drawCard(context, dragged, frame);
    context.globalAlpha = 1;
  }
  const drop = state.drag?.drop;
  const target = scene.cards.get(drop?.targetId ?? '');
  if (drop?.action === 'reorder' && target) drawReorderIndicator(context, target.box, drop.position);
  else if (dragged && target) drawDropName(context, target.node.title, dragged.box, state, size);
  celebration.draw(context, (id) => scene.cards.get(id)?.box ?? null);
  return cards;
}

/** Whether a card has nothing to show but its texts, so that many of them can be painted together. */
function isOrdinary({ id, measure }: SceneCard, state: Readonly<CanvasState>): boolean {
  return (
    !measure.isExpanded &&
    id !== state.hoverNodeId &&
    id !== state.drag?.drop?.targetId &&
    !state.selectedNodeIds.has(id) &&
    !state.highlightedNodeIds.has(id)
  );
}

/** Of an opening card, around what it holds. */
const BORDER = 1.5;

/** The card where it is now: at its place, on its way, coming out of its parent, or growing. */
function drawCard(context: CanvasRenderingContext2D, card: SceneCard, look: Look): void {
  const { node, measure, box } = card;
  const scaleX = box.w / measure.width;
  const scaleY = box.h / measure.height;
  // Out of its parent a card comes as a point.
  if (Math.min(box.w, box.h) <= 2 * BORDER) return;
  const inPlace = box.x === node.pos_x && box.y === node.pos_y && scaleX === 1 && scaleY === 1;
  if (inPlace) {
    drawWhole(context, card, measure, look);
    return;
  }
  context.save();
  context.translate(box.x, box.y);
  if (Math.abs(scaleX - scaleY) < 0.001) {
    context.scale(scaleX, scaleY);
    context.translate(-node.pos_x, -node.pos_y);
    drawWhole(context, card, measure, look);
  } else {
    context.translate(-node.pos_x, -node.pos_y);
    drawGrowing(context, card, look);
  }
  context.restore();
}

const NO_TEXTS = { titleLines: [], contentLines: [], titleHeight: 0, contentHeight: 0 };

/** An opening card is a window that grows over what it holds; from a closing one its slides fade. */
function drawGrowing(context: CanvasRenderingContext2D, card: SceneCard, look: Look): void {
  const { node, measure, box } = card;
  const frame: CollapsedCardMeasure = { ...NO_TEXTS, width: box.w, height: box.h };
  const whole = {
    ...measure,
    width: Math.max(box.w, measure.width),
    height: Math.max(box.h, measure.height),
  };
  drawWhole(context, { ...card, hasChildren: false }, frame, look);
  context.save();
  const inner = { w: box.w - 2 * BORDER, h: box.h - 2 * BORDER };
  roundRectPath(context, node.pos_x + BORDER, node.pos_y + BORDER, inner.w, inner.h, CARD_RADIUS - BORDER);
  context.clip();
  drawWhole(context, card, whole, look);
  const { lastClosed } = look.scene;
  if (lastClosed?.card === card && !measure.isExpanded) {
    context.globalAlpha *= clamp(
      (box.h - measure.height) / (lastClosed.measure.height - measure.height),
      0,
      1,
    );
    drawDeck(context, node, lastClosed.measure, look.extras.render, {
      pageIndex: lastClosed.pageIndex,
      selection: null,
      recallAllowed: false,
      revealStep: -1,
      chartReveal: -1,
    });
  }
  context.restore();
  if (card.hasChildren) drawCollapseButton(context, node, frame);
}

function drawWhole(
  context: CanvasRenderingContext2D,
  { id, node, hasChildren }: SceneCard,
  measure: CardMeasure,
  { state, extras, showMastery }: Look,
): void {
  const page = extras.renderedPageOf(id);
  const { textSelection, nodeMastery } = extras;
  const drop = state.drag?.drop;
  const selection = textSelection?.nodeId === id && textSelection.pageIndex === page ? textSelection : null;
  drawNodeCard(context, node, measure, extras.render, {
    selected: state.selectedNodeIds.has(id),
    hovered: state.hoverNodeId === id,
    highlighted: state.highlightedNodeIds.has(id),
    isDropTarget: drop?.action === 'reparent' && drop.targetId === id,
    showCollapse: hasChildren,
    flashcardCount: extras.flashcardCounts.get(id) ?? 0,
    pageIndex: page,
    selection,
    recallAllowed: extras.isRecallAllowed(id),
    revealStep: extras.diagramReveal.get(id) ?? -1,
    chartReveal: extras.chartReveal.get(id) ?? -1,
  });
  const mastery = showMastery && nodeMastery.get(id);
  if (mastery) drawMasteryDot(context, node, mastery);
  const bubble = extras.showAskBubble && selection && askBubbleRect(node, measure, selection);
  if (bubble) drawAskBubble(context, bubble);
}
