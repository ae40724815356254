/**
 * Draws one open map on one canvas. The engine holds no map data: it reads and writes the stores of its scope. Behind
 * this face work the arrangement (which cards are open, where they lie, how they get there), the camera (how the view
 * moves) and the celebration. A frame is drawn only when something has changed.
 */
import { batch } from 'solid-js';
import { hasItsDeck, slidesOf } from '../../../shared/deck.ts';
import type { MasteryState } from '../../../shared/records/flashcard.ts';
import { findRootNode, type NodeMap } from '../../../shared/tree.ts';
import { onDiagramsChanged } from '../../diagrams/cache.ts';
import { callSiteTrace } from '../callSiteTrace.ts';
import { animFrameRect } from '../card/areas.ts';
import { CONTENT_FONT, TITLE_FONT } from '../card/metrics.ts';
import type { CardMeasure } from '../card/model.ts';
import { type CardActionHit, setExpandedCardWidth, toggleNarration } from '../card/state.ts';
import { sameSelection, selectedCardText } from '../card/textSelection.ts';
import {
  boundsOf,
  centredOn,
  clamp,
  type Rect,
  roundedView,
  type Size,
  shiftInto,
  toScreenPoint,
  type View,
} from '../geometry.ts';
import type { TextSelection } from '../markdown/model.ts';
import { onCanvasImageLoaded } from '../markdown/pictureCache.ts';
import { onSlideLayouter } from '../markdown/slideLayouter.ts';
import type { CanvasScope } from '../scope.ts';
import type { EdgeMap } from '../stores.ts';
import { measureTextWidth } from '../text/width.ts';
import { activeThemeName, setActiveThemeName, type ThemeName } from '../theme.ts';
import type { AnchorMode } from './anchor.ts';
import { createArrangement } from './arrangement.ts';
import { createCamera } from './camera.ts';
import { type CardExtras, createCardExtras } from './cardExtras.ts';
import { burstRect, CelebrationEffect, type CelebrationKind } from './celebration.ts';
import { paintFrame } from './frame.ts';
import { rescueView } from './rescue.ts';
import { restingBox, type Scene } from './scene.ts';
import { createSurface } from './surface.ts';

/** Kept free above a root that fills the view. */
const ROOT_MARGIN = 16;

export class CanvasEngine {
  /** Wheel or fingers are moving the view. */
  viewInHand = false;

  #surface;
  #centerRootWhenShown = false;
  #coveredSides = { left: 0, right: 0 };
  #arrangement;
  #camera;
  #celebration = new CelebrationEffect();
  #extras;
  #theme = activeThemeName();
  #followers = new Set<() => void>();
  #unsubscribe: (() => void)[];

  constructor(
    readonly canvas: HTMLCanvasElement,
    readonly scope: CanvasScope,
  ) {
    this.#surface = createSurface(canvas, {
      paint: (context) => this.#renderFrame(context),
      resized: () => this.#resized(),
      failed: (error) => this.#logFailure(error),
    });
    const requestFrame = () => this.markDirty();
    const view = () => this.#view();
    const size = () => this.#surface.size;
    this.#arrangement = createArrangement(scope, {
      view: () => this.#freePart().view,
      size: () => this.#freePart().size,
      requestFrame,
      hidden: () => this.#surface.hidden,
      cardChanged: () => this.setTextSelection(null),
    });
    this.#camera = createCamera({
      view,
      size,
      requestFrame,
      now: () => performance.now(),
      setView: (next) => this.setView(next),
      cardRect: (id) => this.nodeWorldRect(id),
      mapRect: () => boundsOf(this.#boxes()),
      collapseCard: (id) => this.startLayoutAnimation(null, 'keep-position', id),
    });
    const { renderedPageOf } = this.#arrangement.openCard;
    const isRecallAllowed = (id: string) => this.isRecallAllowed(id);
    this.#extras = createCardExtras({ render: scope.render, renderedPageOf, isRecallAllowed }, requestFrame);
    this.#unsubscribe = [
      onCanvasImageLoaded(requestFrame),
      onDiagramsChanged(() => this.invalidateNodeLayout()),
      onSlideLayouter(() => this.invalidateNodeLayout()),
    ];
    this.resize();
  }

  // Frames

  start(): void {
    // The browser takes its time to find a font; better now than when the nodes arrive.
    for (const font of [TITLE_FONT, CONTENT_FONT]) measureTextWidth('图', font);
    this.markDirty();
  }

  stop(): void {
    for (const unsubscribe of this.#unsubscribe) unsubscribe();
    this.#surface.stop();
  }

  /** Something has changed: draws one frame, however many ask for it. */
  markDirty(): void {
    this.#surface.requestFrame();
  }

  resize(): void {
    this.#surface.resize();
  }

  #resized(): void {
    this.#syncExpandedCardWidth();
    if (this.#centerRootWhenShown) this.centerRoot();
  }

  #renderFrame(context: CanvasRenderingContext2D): void {
    const now = performance.now();
    const { glide } = this.#arrangement;
    this.#arrangement.sync();
    glide.step(now);
    const celebrating = this.#celebration.tick(now);
    this.#camera.step();
    if (glide.running || celebrating) this.markDirty();

    const drawn = paintFrame(context, {
      size: this.#surface.size,
      scene: this.scene,
      glide,
      state: this.scope.cv.canvasState,
      extras: this.#extras.shown,
      showMastery: !this.#playing,
      celebration: this.#celebration,
    });
    if (drawn.length === 0) this.#rescueView();
    for (const follow of this.#followers) follow();
  }

  /** Has something called after every frame: what lies over the canvas and moves with its cards. */
  onFrame(follow: () => void): () => void {
    this.#followers.add(follow);
    this.markDirty();
    return () => this.#followers.delete(follow);
  }

  #logFailure(error: unknown): void {
    const { nodes } = this.scope.mm.mindmapState;
    const record = { ...roundedView(this.#view()), 节点数: nodes.size, 放映: this.#playing };
    console.error('[导图消失问题调试] 这一帧画到一半抛异常，这一帧作废', record, error, callSiteTrace());
  }

  #rescueView(): void {
    const { scene, glide } = this.#arrangement;
    // While the user moves something, nothing is lost yet.
    const inHand = this.viewInHand || this.scope.cv.canvasState.drag !== null;
    if (scene.cards.size === 0 || glide.running || inHand || this.#camera.holdsView()) return;
    const view = rescueView(this.#boxes(), this.#view(), this.#surface.size, this.#playing);
    if (!view) return;
    this.setView(view);
    this.markDirty();
  }

  get #playing(): boolean {
    return this.scope.playback?.active() ?? false;
  }

  #boxes(): Rect[] {
    return Array.from(this.#arrangement.scene.cards.values(), (card) => card.box);
  }

  // The view

  #view(): View {
    const { zoom, panX, panY } = this.scope.cv.canvasState;
    return { zoom, panX, panY };
  }

  setView({ zoom, panX, panY }: View): void {
    const { cv } = this.scope;
    batch(() => {
      cv.setZoom(zoom);
      cv.setPan(panX, panY);
    });
  }

  /** How much of the canvas's sides panels cover: cards open in the middle of what is free, as wide as that allows. */
  setCoveredSides(left: number, right: number): void {
    this.#coveredSides = { left, right };
    this.#camera.setCovered({ left, right });
    this.#syncExpandedCardWidth();
  }

  #freePart(): { view: View; size: Size } {
    const { left, right } = this.#coveredSides;
    const [view, { w, h }] = [this.#view(), this.#surface.size];
    return { view: { ...view, panX: view.panX - left }, size: { w: w - left - right, h } };
  }

  /** Centres the root at the current zoom; a hidden canvas does so when it is shown. */
  centerRoot(): void {
    this.#centerRootWhenShown = this.#surface.hidden;
    const view = this.#rootView();
    if (this.#surface.hidden || !view) return;
    this.setView(view);
    this.markDirty();
  }

  /** With the root in the middle of what is free. One that is open and taller than that begins at the top. */
  #rootView(): View | null {
    const root = this.scene.cards.get(String(findRootNode(this.scope.mm.mindmapState.nodes)?.id));
    if (!root) return null;
    const box = restingBox(root);
    const { zoom, panX, panY } = centredOn(box, this.#view().zoom, this.#freePart().size);
    return { zoom, panX: panX + this.#coveredSides.left, panY: Math.max(panY, ROOT_MARGIN - box.y * zoom) };
  }

  /** Moves the view just so far that these cards show between the panels. */
  bringIntoView(ids: readonly string[]): void {
    const { cards } = this.#arrangement.scene;
    const box = boundsOf(ids.flatMap((id) => cards.get(id) ?? []).map(restingBox));
    if (!box) return;
    const { zoom, panX, panY } = this.#view();
    const free = this.#camera.fitAvailBox();
    const x = shiftInto(box.x * zoom + panX, box.w * zoom, free.x, free.w);
    const y = shiftInto(box.y * zoom + panY, box.h * zoom, free.y, free.h);
    if (x !== 0 || y !== 0) this.#camera.travelTo({ zoom, panX: panX + x, panY: panY + y });
  }

  locateRoot(): void {
    const view = this.#rootView();
    if (view) this.#camera.travelTo(view);
  }

  yieldCameraToUser(): void {
    this.#camera.yieldToUser();
  }

  playbackOverview(): void {
    this.#camera.playbackOverview();
  }

  refocusPresentation(): void {
    this.#camera.refocusPresentation();
  }

  isPresentedNode(id: string): boolean {
    return this.#camera.isPresented(id);
  }

  /** How much of the canvas's bottom edge other controls cover. */
  setBottomReserve(bottom: number): void {
    this.#camera.setCovered({ bottom });
  }

  /** Presents a node, moves on to another one, or with null goes back to where the user was. */
  setFitNode(id: string | null, immediate = false): void {
    if (id !== null && !this.isPresentedNode(id)) {
      this.scope.recall?.exit();
      this.#syncExpandedCardWidth();
    }
    this.#camera.setFitNode(id, immediate);
  }

  #syncExpandedCardWidth(): void {
    const { w } = this.#camera.fitAvailBox();
    if (w > 40 && setExpandedCardWidth(w, this.scope.render)) this.invalidateNodeLayout();
  }

  // The map

  /** What is drawn, which is also what the pointer can hit. */
  get scene(): Scene {
    return this.#arrangement.scene;
  }

  /** The card's box as it is drawn now. */
  nodeWorldRect(id: string): Rect | null {
    return this.scene.cards.get(id)?.box ?? null;
  }

  /** Where the open card keeps room for the animation of its page, as it is drawn now; in pixels on the canvas. */
  animationRect(): Rect | null {
    const card = this.scene.cards.get(this.expandedNodeId ?? '');
    if (!card) return null;
    const { id, node, measure, box } = card;
    const isGrowing = box.w !== measure.width || box.h !== measure.height;
    const drawn = { ...node, pos_x: box.x, pos_y: box.y };
    const room = isGrowing ? null : animFrameRect(drawn, measure, this.renderedPageIndex(id));
    const { zoom } = this.#view();
    return room && { ...toScreenPoint(room.x, room.y, this.#view()), w: room.w * zoom, h: room.h * zoom };
  }

  getNodeLayout(id: string): CardMeasure | undefined {
    return this.scene.cards.get(id)?.measure;
  }

  /**
   * Shows what the database holds. A first load begins with the root in the middle; `keepViewport` leaves the user where
   * they are, with the branches folded as they were.
   */
  showMap(nodes: NodeMap, edges: EdgeMap, keepViewport = false): void {
    const isAgain = this.#arrangement.showMap(nodes, edges, keepViewport);
    if (!keepViewport && (!isAgain || this.#surface.hidden)) this.centerRoot();
  }

  /** Lays the map out again after a change. The anchor keeps its place on screen, or comes to the middle of the view. */
  relayout(anchor: string | null = null, mode?: AnchorMode): void {
    this.#arrangement.relayout(anchor, mode);
  }

  /** Opens a card, or with null closes the open one, and lays the map out for it. */
  startLayoutAnimation(id: string | null, mode?: AnchorMode, anchor?: string | null): void {
    this.#arrangement.startLayoutAnimation(id, mode, anchor);
  }

  /** Selects a node alone and opens its card and the way to it. */
  focusNode(id: string, mode: AnchorMode): void {
    this.#arrangement.focusNode(id, mode);
  }

  /** Opens a node's card and the way to it, and brings it to the middle of the view. */
  revealAndCenter(id: string): void {
    this.#arrangement.revealAndCenter(id);
  }

  followSelection(): void {
    this.#arrangement.followSelection();
  }

  followAutoCollapseMode(): void {
    this.#arrangement.followAutoCollapseMode();
  }

  foldAll(collapsed: 0 | 1): void {
    const root = findRootNode(this.scope.mm.mindmapState.nodes);
    this.#arrangement.foldAll(collapsed, root ? String(root.id) : null);
  }

  /** The card follows the pointer until it is released; the store keeps its place meanwhile. */
  dragCard(id: string, x: number, y: number): void {
    const card = this.scene.cards.get(id);
    if (card) this.#arrangement.glide.hold(card, x, y);
    this.markDirty();
  }

  releaseCard(id: string): void {
    this.#arrangement.glide.letGo(id);
    this.markDirty();
  }

  // Cards

  get expandedNodeId(): string | null {
    return this.#arrangement.openCard.id;
  }

  /** The page drawn on a card: only the open one has pages. */
  renderedPageIndex(id: string): number {
    return this.#arrangement.openCard.renderedPageOf(id);
  }

  getExpandedNodePage(id: string): number {
    return this.#arrangement.openCard.pageOf(id);
  }

  setExpandedNodePage(id: string, page: number): void {
    const node = this.scope.mm.mindmapState.nodes.get(id);
    if (!node || !hasItsDeck(node)) return;
    const next = clamp(page, 0, Math.max(1, slidesOf(node).length) - 1);
    const { openCard } = this.#arrangement;
    if (next === openCard.pageOf(id)) return;
    openCard.setPage(id, next);
    this.setTextSelection(null);
    this.setDiagramReveal(id, -1);
    this.setChartReveal(id, -1);
    this.relayout(id);
  }

  /** Something besides its texts has changed the size or the look of a card. */
  invalidateNodeLayout(id?: string): void {
    if (id === undefined || id === this.expandedNodeId) this.#arrangement.remeasure();
  }

  toggleNodeNarration(id: string): boolean {
    const open = toggleNarration(id, this.scope.render);
    this.setTextSelection(null);
    this.invalidateNodeLayout(id);
    return open;
  }

  setDiagramReveal(id: string, step: number): void {
    this.#extras.reveal('diagramReveal', id, step);
  }

  clearDiagramReveal(): void {
    this.#extras.show({ diagramReveal: new Map() });
  }

  setChartReveal(id: string, labels: number): void {
    this.#extras.reveal('chartReveal', id, labels);
  }

  clearChartReveal(): void {
    this.#extras.show({ chartReveal: new Map() });
  }

  setFlashcardCounts(flashcardCounts: ReadonlyMap<string, number>): void {
    this.#extras.show({ flashcardCounts });
  }

  setNodeMastery(nodeMastery: ReadonlyMap<string, MasteryState>): void {
    this.#extras.show({ nodeMastery });
  }

  setTextSelection(textSelection: TextSelection | null): void {
    if (!sameSelection(textSelection, this.#extras.shown.textSelection)) this.#extras.show({ textSelection });
  }

  selectedText(): string | null {
    const selection = this.#extras.shown.textSelection;
    const card = selection && this.scene.cards.get(selection.nodeId);
    return card ? selectedCardText(card.node, card.measure, selection) : null;
  }

  /** What is shown on the cards besides their texts. */
  get extras(): Readonly<CardExtras> {
    return this.#extras.shown;
  }

  // Switches

  setNodePlaybackControls(actions: readonly CardActionHit[]): void {
    this.scope.render.cardActions = actions;
    this.invalidateNodeLayout();
  }

  setCanvasTheme(name: ThemeName): void {
    if (name === this.#theme) return;
    this.#theme = name;
    setActiveThemeName(name);
    this.invalidateNodeLayout();
  }

  setAskOnSelectControls(showAskBubble: boolean): void {
    this.#extras.show({ showAskBubble });
  }

  /** Whether a card may have its recall button: asked by the painter and by the hit test. */
  isRecallAllowed(id: string): boolean {
    const { recallHidden, selectedNodeIds } = this.scope.cv.canvasState;
    return recallHidden === null && selectedNodeIds.has(id);
  }

  // Celebration

  /** A ring around a card. */
  flashNode(id: string): void {
    this.#celebration.flash(id);
    this.markDirty();
  }

  celebrateAtViewport(kind: CelebrationKind = 'hit'): void {
    this.#celebration.celebrate(burstRect(this.#view(), this.#surface.size), kind);
    this.markDirty();
  }

  clearCelebration(): void {
    this.#celebration.clear();
    this.markDirty();
  }
}
