/**
 * One pointer on the canvas, mouse or finger. A press becomes a click, a drag of the card under it, a pan of the view or
 * a selection of card text. The selection of nodes changes only at the release, so that a drag leaves it as it is.
 */
import { batch } from 'solid-js';
import { descendantIds } from '../../../shared/tree.ts';
import { isPhone } from '../../ui/narrowScreen.ts';
import type { TextRegion } from '../card/model.ts';
import type { CanvasEngine } from '../engine/CanvasEngine.ts';
import type { SceneCard } from '../engine/scene.ts';
import { clamp, distance, type Point, toScreenPoint, toWorldPoint } from '../geometry.ts';
import type { Caret, CaretRange, TextSelection } from '../markdown/model.ts';
import { caretsEqual, wordRangeAt } from '../markdown/selection.ts';
import type { Drop } from '../stores.ts';
import type { CanvasInteractionCallbacks } from './callbacks.ts';
import { detectDropTarget } from './dropTarget.ts';
import {
  type CardControl,
  caretIn,
  hitAskBubble,
  hitCollapseToggle,
  hitTestFlashcardBadge,
  hitTestMasteryDot,
  hitTestNode,
  hitTestNodeControl,
  hitTestSourceBadge,
  hitTestText,
  type Shown,
} from './hitTests.ts';

/** Screen pixels that a press may wander and still be a click. */
const DRAG_THRESHOLD = 3;

interface Travel {
  /** Where on the canvas the press was. */
  from: Point;
  /** The point of the world that follows the pointer; null until the pointer has moved. */
  held: Point | null;
}

type Gesture =
  | { kind: 'text'; region: TextRegion }
  | ({ kind: 'pan'; keepsSelection: boolean } & Travel)
  | ({
      kind: 'card';
      card: SceneCard;
      /** Where in the card it was taken, in world units. */
      grip: Point;
      /** The card and all below it. */
      own: ReadonlySet<string>;
      /** A click selects it alone. */
      selects: boolean;
    } & Travel);

export function createPointer(engine: CanvasEngine, callbacks: CanvasInteractionCallbacks) {
  const { mm, cv, edits, playback } = engine.scope;
  const { canvasState: state } = cv;
  let gesture: Gesture | null = null;
  let hoveredDot: string | null = null;
  /** What the latest click sent to the middle. The second click of a double click means it, wherever it is by then. */
  let sentAway: string | null = null;

  const shown: Shown = { cards: engine.scene.cards, state, extras: engine.extras };

  function openCard(): SceneCard | undefined {
    return engine.scene.cards.get(engine.expandedNodeId ?? '');
  }

  function textAt(x: number, y: number) {
    const card = openCard();
    return card ? hitTestText(x, y, card, shown) : null;
  }

  function selectText(region: TextRegion, anchor: Caret, focus: Caret): void {
    const nodeId = engine.expandedNodeId ?? '';
    const pageIndex = engine.renderedPageIndex(nodeId);
    engine.setTextSelection({ nodeId, pageIndex, region: region.region, anchor, focus });
  }

  function startPan(x: number, y: number, keepsSelection: boolean): void {
    gesture = { kind: 'pan', keepsSelection, from: { x, y }, held: null };
    cv.setDrag({ nodeId: null, drop: null });
  }

  function startCard(card: SceneCard, x: number, y: number, addsToSelection: boolean): void {
    const { id } = card;
    const point = toWorldPoint(x, y, state);
    if (addsToSelection) cv.selectNode(id);
    gesture = {
      kind: 'card',
      card,
      grip: {
        x: clamp(point.x - card.box.x, 0, card.measure.width),
        y: clamp(point.y - card.box.y, 0, card.measure.height),
      },
      own: new Set([id, ...descendantIds(mm.mindmapState.nodes, id)]),
      selects: !addsToSelection,
      from: { x, y },
      held: null,
    };
    cv.setDrag({ nodeId: id, drop: null });
  }

  function askAboutSelection(selection: TextSelection): void {
    const text = engine.selectedText();
    engine.setTextSelection(null);
    if (text) callbacks.onAskAboutSelection?.(selection.nodeId, text);
  }

  const controls: Record<CardControl, (id: string, page: number) => void> = {
    prev: (id, page) => engine.setExpandedNodePage(id, page - 1),
    next: (id, page) => engine.setExpandedNodePage(id, page + 1),
    'play-deck': (id) => callbacks.onPlaySlides?.(id, null),
    'play-page': (id, page) => callbacks.onPlaySlides?.(id, page),
    recall: (id) => callbacks.onRecall?.(id),
    animation: (id, page) => callbacks.onToggleAnimation?.(id, page),
    narration: (id) => engine.toggleNodeNarration(id),
  };

  /** What a press does at once: the buttons and badges on the cards take it before the cards do. */
  function actionAt(x: number, y: number): (() => void) | null {
    const { textSelection, showAskBubble } = engine.extras;
    if (textSelection && showAskBubble && hitAskBubble(x, y, shown))
      return () => askAboutSelection(textSelection);
    const source = hitTestSourceBadge(x, y, shown);
    if (source) return () => callbacks.onOpenSource?.(source.node.source_doc);
    const badge = hitTestFlashcardBadge(x, y, shown);
    if (badge) return () => callbacks.onFlashcardBadge?.(badge.id);
    const card = textAt(x, y) ? null : hitTestNode(x, y, shown);
    if (!card) return null;
    if (hitCollapseToggle(x, y, card, state)) return () => void edits.toggleCollapsed(card.id);
    const control = hitTestNodeControl(x, y, card, shown);
    if (!control) return null;
    return () =>
      batch(() => {
        if (!state.selectedNodeIds.has(card.id)) cv.selectNode(card.id);
        controls[control](card.id, engine.getExpandedNodePage(card.id));
      });
  }

  function press(x: number, y: number, { shift, isSecond }: { shift: boolean; isSecond: boolean }): void {
    // A release outside the window may not be seen.
    release(false);
    if (isSecond && sentAway !== null) return;
    sentAway = null;
    const act = state.recallHidden === null ? actionAt(x, y) : null;
    if (!act) {
      take(x, y, shift);
      return;
    }
    act();
    engine.setTextSelection(null);
  }

  /** Holds what lies there: text of the open card, a card, or the view. */
  function take(x: number, y: number, shift = false): void {
    engine.setTextSelection(null);
    const recalling = state.recallHidden !== null;
    const text = recalling ? null : textAt(x, y);
    const card = recalling ? null : hitTestNode(x, y, shown);
    if (text) {
      gesture = { kind: 'text', region: text.region };
      selectText(text.region, text.caret, text.caret);
    } else if (card) {
      startCard(card, x, y, shift);
    } else {
      startPan(x, y, shift);
    }
  }

  /** Closes the card, so that it hides nothing on which it may be dropped. Wherever it is by then, it comes along. */
  function takeCard(id: string, x: number, y: number): void {
    if (!engine.isPresentedNode(id)) engine.startLayoutAnimation(null, 'keep-position', id);
    const card = engine.scene.cards.get(id);
    if (card) startCard(card, x, y, false);
  }

  /** The wheel may turn meanwhile: what was taken stays under the pointer at every zoom. */
  function pan(held: Point, x: number, y: number): void {
    engine.yieldCameraToUser();
    cv.setPan(x - held.x * state.zoom, y - held.y * state.zoom);
    engine.markDirty();
  }

  function move(x: number, y: number): void {
    if (!gesture) {
      hover(x, y);
      return;
    }
    if (gesture.kind === 'text') {
      const anchor = engine.extras.textSelection?.anchor;
      const caret = caretIn(gesture.region, toWorldPoint(x, y, state));
      if (anchor && caret) selectText(gesture.region, anchor, caret);
      return;
    }
    const { from } = gesture;
    if (!gesture.held && distance({ x, y }, from) < DRAG_THRESHOLD) return;
    gesture.held ??= toWorldPoint(from.x, from.y, state);
    // The camera holds the presented card in place: the view moves instead.
    if (gesture.kind === 'pan' || engine.isPresentedNode(gesture.card.id)) {
      pan(gesture.held, x, y);
      return;
    }
    engine.yieldCameraToUser();
    const point = toWorldPoint(x, y, state);
    const { card, grip, own } = gesture;
    cv.setDrag({ nodeId: card.id, drop: detectDropTarget(card, point, engine.scene.cards, own) });
    engine.dragCard(card.id, point.x - grip.x, point.y - grip.y);
  }

  function showHover(card: SceneCard | null): void {
    if ((card?.id ?? null) === state.hoverNodeId) return;
    cv.setHoverNodeId(card?.id ?? null);
    engine.markDirty();
  }

  function hover(x: number, y: number): void {
    const card = hitTestNode(x, y, shown);
    showHover(card);
    const dot = playback?.active() ? null : hitTestMasteryDot(x, y, shown);
    reportMasteryHover(dot);
    const onControl = hitTestFlashcardBadge(x, y, shown) || (card && hitTestNodeControl(x, y, card, shown));
    engine.canvas.style.cursor = textAt(x, y) ? 'text' : onControl ? 'pointer' : dot ? 'help' : '';
  }

  function reportMasteryHover(card: SceneCard | null): void {
    if ((card?.id ?? null) === hoveredDot) return;
    hoveredDot = card?.id ?? null;
    const level = card && engine.extras.nodeMastery.get(card.id);
    if (!card || !level) {
      callbacks.onMasteryDotHover?.(null);
      return;
    }
    const corner = toScreenPoint(card.box.x, card.box.y, state);
    const { left, top } = engine.canvas.getBoundingClientRect();
    callbacks.onMasteryDotHover?.({ level, title: card.node.title, x: left + corner.x, y: top + corner.y });
  }

  /** A gesture that the system took away, or that ended beside the map, is no click, and drops no card. */
  function release(completed: boolean): void {
    const ended = gesture;
    if (!ended) return;
    const drop = state.drag?.drop ?? null;
    gesture = null;
    cv.setDrag(null);
    engine.markDirty();
    if (ended.kind === 'text') endTextSelection();
    else if (!completed) cancel(ended);
    else if (ended.kind === 'card') endCard(ended, drop);
    else if (!ended.held && !ended.keepsSelection) clickCanvas();
  }

  function endTextSelection(): void {
    const selection = engine.extras.textSelection;
    if (selection && caretsEqual(selection.anchor, selection.focus)) engine.setTextSelection(null);
  }

  function cancel(ended: Gesture): void {
    if (ended.kind === 'card') engine.releaseCard(ended.card.id);
  }

  function endCard({ card, selects, held }: Extract<Gesture, { kind: 'card' }>, drop: Drop | null): void {
    if (!held) {
      click(card.id, selects);
    } else if (drop?.action === 'reparent') {
      // The card waits where it was dropped; then it glides to its new place, or back.
      void edits.reparent(card.id, drop.targetId).finally(() => engine.releaseCard(card.id));
    } else if (drop?.action === 'reorder') {
      void edits.reorder(card.id, drop.targetId, drop.position).finally(() => engine.releaseCard(card.id));
    } else {
      // Nothing takes the root in; it lies where it was put until the next layout.
      if (card.node.node_type === 'root') moveInStore(card.id);
      engine.releaseCard(card.id);
    }
  }

  /** Opens the card: on a phone in the middle, where all of it is seen. */
  function click(id: string, selects: boolean): void {
    if (!selects) {
      engine.startLayoutAnimation(id);
      return;
    }
    const toMiddle = isPhone() && id !== engine.expandedNodeId;
    sentAway = toMiddle ? id : null;
    engine.focusNode(id, toMiddle ? 'center-in-viewport' : 'keep-position');
  }

  function moveInStore(id: string): void {
    const box = engine.nodeWorldRect(id);
    if (box) mm.updateNode(id, { pos_x: box.x, pos_y: box.y });
  }

  /** A click beside the cards closes the open one. */
  function clickCanvas(): void {
    const open = openCard();
    batch(() => {
      cv.clearSelection();
      const mode = open?.node.description ? 'center-in-viewport' : 'keep-position';
      engine.startLayoutAnimation(null, mode, open?.id ?? null);
    });
  }

  function doubleClick(x: number, y: number): void {
    if (sentAway !== null) {
      callbacks.onNodeDoubleClick?.(sentAway);
      return;
    }
    if (state.recallHidden !== null || hitTestSourceBadge(x, y, shown)) return;
    const text = textAt(x, y);
    if (text) {
      const word: CaretRange = wordRangeAt(text.region.layout, text.caret);
      selectText(text.region, word.start, word.end);
      return;
    }
    const card = hitTestNode(x, y, shown);
    if (!card || hitCollapseToggle(x, y, card, state)) return;
    if (hitTestFlashcardBadge(x, y, shown)) return;
    if (!hitTestNodeControl(x, y, card, shown)) callbacks.onNodeDoubleClick?.(card.id);
  }

  return {
    press,
    take,
    takeCard,
    takeView: (x: number, y: number) => startPan(x, y, true),
    move,
    release,
    doubleClick,
    leave(): void {
      showHover(null);
      reportMasteryHover(null);
    },
    cardAt: (x: number, y: number) => hitTestNode(x, y, shown),
  };
}
