/**
 * Which cards are open and where they lie. Whatever changes the tree or the size of a card ends in one `relayout`, which
 * writes the new places to the store and lets the cards glide there.
 */
import { batch } from 'solid-js';
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { findRootNode, isNodeVisible, type NodeMap } from '../../../shared/tree.ts';
import { type Point, type Size, type View, worldInView } from '../geometry.ts';
import { layoutMindmapTree, type TreeLayout } from '../layout.ts';
import type { CanvasScope } from '../scope.ts';
import type { EdgeMap } from '../stores.ts';
import { type AnchorMode, anchorShift } from './anchor.ts';
import { createAutoCollapse, keepFolding } from './autoCollapse.ts';
import { createGlide } from './glide.ts';
import { createOpenCard } from './openCard.ts';
import { createScene, type SceneCard, type SceneChange } from './scene.ts';

/** Sums in another order leave a difference that is no move. */
const ROUNDING = 0.001;

interface Screen {
  view(): View;
  size(): Size;
  hidden(): boolean;
  requestFrame(): void;
  /** Another card is open, so that text selected on the old one is gone. */
  cardChanged(): void;
}

export function createArrangement(scope: CanvasScope, screen: Screen) {
  const { mm, cv } = scope;
  const openCard = createOpenCard(scope);
  const scene = createScene(openCard);
  const glide = createGlide(scene);
  const autoCollapse = createAutoCollapse(scope);
  /** What the scene shows now. */
  let sources: unknown[] = [];
  let sizesVersion = 0;
  /** How the open card was to be shown. */
  let shownAs: AnchorMode = 'keep-position';
  let awaitsDeck = false;

  function currentSources(): unknown[] {
    const { nodes, edges } = mm.mindmapState;
    const { recallHidden, recallNodeId, recallLit } = cv.canvasState;
    return [nodes, edges, recallHidden, recallNodeId, recallLit, sizesVersion];
  }

  function updateScene(): SceneChange {
    const { nodes, edges } = mm.mindmapState;
    return scene.update(nodes, edges, cv.canvasState.recallHidden);
  }

  function relayout(anchor: string | null = null, mode: AnchorMode = 'keep-position'): void {
    arrange(updateScene(), anchor, mode);
  }

  function arrange(change: SceneChange, anchor: string | null, mode: AnchorMode): void {
    const { nodes } = mm.mindmapState;
    const sizeOf = ({ id }: LightNode) => scene.cards.get(String(id))!.measure;
    const layout = layoutMindmapTree(nodes, sizeOf, cv.canvasState.recallHidden);
    const view = screen.view();
    const size = screen.size();
    const isSteady = (card: SceneCard) => !change.entered.has(card.id) && !glide.isAstray(card);
    const shift = anchorShift({ layout, scene, isSteady, view, size }, anchor, mode);
    const moved = movedNodes(layout, shift);
    if (moved.length > 0) {
      const next = new Map(nodes);
      for (const node of moved) next.set(String(node.id), node);
      scene.move(next, moved);
      mm.setNodes(next);
    }
    glide.start(change, worldInView(view, size));
    if (screen.hidden()) glide.finish();
    sources = currentSources();
    screen.requestFrame();
  }

  function firstSelected(): string | null {
    const [first] = cv.canvasState.selectedNodeIds;
    return first ?? null;
  }

  function open(id: string | null, mode: AnchorMode): void {
    if (openCard.open(id)) screen.cardChanged();
    shownAs = mode;
    awaitsDeck = false;
    if (id === null || mm.mindmapState.nodes.get(id)?.description !== null) return;
    awaitsDeck = true;
    // Without the host the card stays small until it is back.
    scope.decks?.bring([id]).catch(() => {});
  }

  function startLayoutAnimation(
    id: string | null,
    mode: AnchorMode = 'keep-position',
    anchor: string | null = id,
  ): void {
    // A recall must not show its answer.
    const next = cv.canvasState.recallHidden === null ? id : null;
    if (isRedundantLayoutCall(next)) return;
    open(next, mode);
    relayout(anchor, mode);
  }

  function isRedundantLayoutCall(id: string | null): boolean {
    return id === openCard.id && !glide.running && (id === null || !cv.canvasState.autoCollapseMode);
  }

  return {
    scene,
    glide,
    openCard,
    relayout,
    startLayoutAnimation,

    /**
     * Brings the scene up to date with the stores. Cards that have come, gone or grown get a new layout, if whoever
     * changed them has not asked for one.
     */
    sync(): void {
      if (currentSources().every((source, i) => source === sources[i])) return;
      sources = currentSources();
      const change = updateScene();
      const { entered, left, resized } = change;
      if (resized || entered.size > 0 || left.size > 0) {
        const isOpenCard = resized?.id === openCard.id;
        // Diagrams that are drawn while it is on its way don't stop it there.
        const mode = isOpenCard && (awaitsDeck || glide.running) ? shownAs : 'keep-position';
        arrange(change, openCard.id ?? resized?.id ?? firstSelected(), mode);
        if (isOpenCard) awaitsDeck = false;
      } else {
        glide.settle();
      }
    },

    remeasure(): void {
      openCard.remeasure();
      sizesVersion++;
      screen.requestFrame();
    },

    /**
     * Puts what the database holds in place of what is shown: where the user is, or anew from the root. A map that was
     * shown before glides into its new order. Tells whether it was.
     */
    showMap(nodes: NodeMap, edges: EdgeMap, keepViewport: boolean): boolean {
      const root = String(findRootNode(nodes)?.id);
      const isAgain = scene.cards.has(root);
      batch(() => {
        mm.setEdges(edges);
        mm.setNodes(keepViewport ? keepFolding(nodes, mm.mindmapState.nodes) : nodes);
        if (keepViewport) return relayout(firstSelected());
        autoCollapse.forget();
        if (isAgain) return relayout(root, 'center-in-viewport');
        glide.finish();
        scene.clear();
        relayout();
      });
      return isAgain;
    },

    /** Selects a node alone, opens its card and what leads to it: all in one layout. */
    focusNode(id: string, mode: AnchorMode): void {
      if (!autoCollapse.canShow(id)) return;
      batch(() => {
        const { selectedNodeIds } = cv.canvasState;
        if (selectedNodeIds.size !== 1 || !selectedNodeIds.has(id)) {
          cv.clearSelection();
          cv.selectNode(id);
          autoCollapse.apply();
        }
        if (!isNodeVisible(mm.mindmapState.nodes, id)) autoCollapse.reveal(id);
        // The open card may have been moved out of sight since.
        if (isRedundantLayoutCall(id)) relayout(id, mode);
        else startLayoutAnimation(id, mode);
      });
    },

    /** The selection has changed: with auto-collapse on, only its path stays open. */
    followSelection(): void {
      if (autoCollapse.apply()) relayout(firstSelected());
    },

    followAutoCollapseMode(): void {
      const changed = cv.canvasState.autoCollapseMode ? autoCollapse.apply() : autoCollapse.restore();
      if (changed) relayout(firstSelected());
    },

    foldAll(collapsed: 0 | 1, root: string | null): void {
      batch(() => {
        autoCollapse.forget();
        cv.setAutoCollapseMode(false);
        autoCollapse.foldAll(collapsed);
        relayout(root);
      });
    },

    revealAndCenter(id: string): void {
      batch(() => {
        const revealed = autoCollapse.reveal(id);
        if (revealed && isRedundantLayoutCall(id)) relayout(id, 'center-in-viewport');
        else startLayoutAnimation(id, 'center-in-viewport');
      });
    },
  };
}

/** The records of the nodes that a layout moves; those that stay where they are keep theirs. */
function movedNodes({ nodes, xs, ys }: TreeLayout, shift: Point): LightNode[] {
  const moved: LightNode[] = [];
  for (const [index, node] of nodes.entries()) {
    const pos_x = xs[index]! + shift.x;
    const pos_y = ys[index]! + shift.y;
    const stays = Math.abs(pos_x - node.pos_x) < ROUNDING && Math.abs(pos_y - node.pos_y) < ROUNDING;
    if (!stays) moved.push({ ...node, pos_x, pos_y });
  }
  return moved;
}
