/** Binds mouse, wheel, fingers and keys to one canvas, and lets go of them again. */
import type { CanvasEngine } from '../engine/CanvasEngine.ts';
import { clamp, type Point, toScreenPoint, type View, zoomAround } from '../geometry.ts';
import type { CanvasInteractionCallbacks } from './callbacks.ts';
import { createKeyboard } from './keyboard.ts';
import { createPointer } from './pointer.ts';
import { noteWayToMap } from './reachedByKey.ts';
import { createTouch } from './touch.ts';

const MIN_ZOOM = 0.1;
const MAX_ZOOM = 5;
const WHEEL_IN = 1.1;
const WHEEL_OUT = 0.9;
/** The smallest notch of a mouse's wheel, but for slow ones on a Mac. Trackpads send dozens of smaller movements a second. */
const NOTCH_PX = 50;
/** Two fingers that pinch on a trackpad come as a wheel with Ctrl; this way the map grows as they part. */
const PINCH_NOTCH_PX = 10;
/** So long after its last step a wheel counts as at rest. */
const WHEEL_REST_MS = 250;

/** From a card's corner, where the Menu key opens its menu. */
const MENU_INSET = 24;

/** Safari's own event for fingers that pinch on a trackpad. */
interface GestureEvent extends MouseEvent {
  /** Since they have begun. */
  scale: number;
}

export class CanvasInteraction {
  #engine: CanvasEngine;
  #callbacks: CanvasInteractionCallbacks;
  #pointer;
  #touch;
  #wheelTimer = 0;
  #gestureScale = 1;
  /** The card whose menu a finger has opened. */
  #pressedLong: string | null = null;
  /** Ends every listener at once. */
  #bound = new AbortController();

  constructor(canvas: HTMLCanvasElement, engine: CanvasEngine, callbacks: CanvasInteractionCallbacks = {}) {
    this.#engine = engine;
    this.#callbacks = callbacks;
    const pointer = createPointer(engine, callbacks);
    this.#pointer = pointer;
    const touch = createTouch({
      takeView: (point) => pointer.takeView(...this.#onCanvas(point)),
      take: (point) => pointer.take(...this.#onCanvas(point)),
      move: (point) => this.#move(point),
      release: pointer.release,
      tap: (point, isSecond) => this.#tap(point, isSecond),
      longPress: (point) => this.#longPress(point),
      takeFromMenu: (point) => this.#takeFromMenu(point),
      startPinch: () => this.#holdView(true),
      pinch: (from, to, factor) => this.#pinch(from, to, factor),
      endPinch: () => this.#holdView(false),
    });
    this.#touch = touch;

    const { signal } = this.#bound;
    const active = { signal, passive: false };
    canvas.addEventListener(
      'mousedown',
      (event) => event.button === 0 && this.#press(pointOf(event), event),
      { signal },
    );
    canvas.addEventListener('mousemove', (event) => this.#move(pointOf(event)), { signal });
    canvas.addEventListener('mouseleave', pointer.leave, { signal });
    // Beside the map nothing takes what was dragged there.
    window.addEventListener('mouseup', ({ target }) => pointer.release(target === canvas), {
      signal,
      capture: true,
    });
    canvas.addEventListener('dblclick', (event) => this.#doubleClick(pointOf(event)), { signal });
    canvas.addEventListener('contextmenu', (event) => this.#contextMenu(event), { signal });
    canvas.addEventListener('wheel', (event) => this.#wheel(event), active);
    canvas.addEventListener('gesturestart', (event) => this.#startGesture(event), active);
    canvas.addEventListener('gesturechange', (event) => this.#gesture(event as GestureEvent), active);
    canvas.addEventListener('touchstart', touch.start, active);
    canvas.addEventListener('touchmove', touch.move, active);
    canvas.addEventListener('touchend', touch.end, active);
    canvas.addEventListener('touchcancel', touch.cancel, { signal });
    noteWayToMap(canvas, signal);
    window.addEventListener(
      'keydown',
      createKeyboard(engine, () => this.#openMenuOfSelected()),
      { signal },
    );
  }

  cleanup(): void {
    this.#bound.abort();
    this.#touch.cleanup();
    clearTimeout(this.#wheelTimer);
  }

  /** From the window to the canvas. */
  #onCanvas({ x, y }: Point): [number, number] {
    const { left, top } = this.#engine.canvas.getBoundingClientRect();
    return [x - left, y - top];
  }

  #press(point: Point, { shiftKey, detail }: MouseEvent): void {
    this.#pointer.press(...this.#onCanvas(point), { shift: shiftKey, isSecond: detail === 2 });
  }

  #tap(point: Point, isSecond: boolean): void {
    this.#pointer.press(...this.#onCanvas(point), { shift: false, isSecond });
    this.#pointer.release(true);
    if (isSecond) this.#doubleClick(point);
  }

  #move(point: Point): void {
    this.#pointer.move(...this.#onCanvas(point));
  }

  #doubleClick(point: Point): void {
    this.#pointer.doubleClick(...this.#onCanvas(point));
  }

  #contextMenu(event: MouseEvent): void {
    event.preventDefault();
    // That of the Menu key, which was heard before, is about no place.
    if (event.button !== 2 && !event.ctrlKey) return;
    // On a Mac, Ctrl and a click open it: that press holds nothing.
    this.#pointer.release(false);
    const point = pointOf(event);
    const card = this.#cardWithMenu(point);
    if (card) this.#callbacks.onNodeContextMenu?.(card.id, point.x, point.y);
  }

  /** Selects and opens the card as a click would, and then opens its menu. */
  #longPress(point: Point): boolean {
    const card = this.#cardWithMenu(point);
    if (!card || !this.#callbacks.onNodeContextMenu) return false;
    this.#pointer.take(...this.#onCanvas(point));
    this.#pointer.release(true);
    this.#callbacks.onNodeContextMenu(card.id, point.x, point.y);
    this.#pressedLong = card.id;
    return true;
  }

  #takeFromMenu(point: Point): void {
    this.#callbacks.onNodeContextMenuLeft?.();
    this.#pointer.takeCard(this.#pressedLong!, ...this.#onCanvas(point));
  }

  /** At the card, or at the edge of the map beyond which the card lies. */
  #openMenuOfSelected(): void {
    const { canvas, scope } = this.#engine;
    const { selectedNodeIds, recallHidden } = scope.cv.canvasState;
    const [id] = selectedNodeIds;
    const box = recallHidden === null && id !== undefined && this.#engine.nodeWorldRect(id);
    if (!box) return;
    const { x, y } = toScreenPoint(box.x, box.y, scope.cv.canvasState);
    const { left, top, width, height } = canvas.getBoundingClientRect();
    const inside = [left + clamp(x + MENU_INSET, 0, width), top + clamp(y + MENU_INSET, 0, height)] as const;
    this.#callbacks.onNodeContextMenu?.(id!, ...inside);
  }

  #cardWithMenu(point: Point) {
    const recalling = this.#engine.scope.cv.canvasState.recallHidden !== null;
    return recalling ? null : this.#pointer.cardAt(...this.#onCanvas(point));
  }

  /** While the user moves the view, it is not brought back to the map; once they are done, it may be. */
  #holdView(held: boolean): void {
    this.#engine.viewInHand = held;
    if (!held) this.#engine.markDirty();
  }

  #wheel(event: WheelEvent): void {
    event.preventDefault();
    const notches = notchesOf(event);
    if (notches > 0) this.#zoomByHand(event, (event.deltaY < 0 ? WHEEL_IN : WHEEL_OUT) ** notches);
  }

  #startGesture(event: Event): void {
    event.preventDefault();
    this.#gestureScale = 1;
  }

  #gesture(event: GestureEvent): void {
    event.preventDefault();
    // On a touch screen the fingers themselves are followed.
    if (!this.#touch.isPinching()) this.#zoomByHand(event, event.scale / this.#gestureScale);
    this.#gestureScale = event.scale;
  }

  #zoomByHand(event: MouseEvent, factor: number): void {
    this.#zoom(pointOf(event), factor, this.#engine.scope.cv.canvasState);
    this.#holdView(true);
    clearTimeout(this.#wheelTimer);
    this.#wheelTimer = window.setTimeout(() => this.#holdView(false), WHEEL_REST_MS);
  }

  #pinch(from: Point, to: Point, factor: number): void {
    const { zoom, panX, panY } = this.#engine.scope.cv.canvasState;
    this.#zoom(to, factor, { zoom, panX: panX + to.x - from.x, panY: panY + to.y - from.y });
  }

  /** What lies under the point stays there. */
  #zoom(point: Point, factor: number, view: View): void {
    const zoom = clamp(view.zoom * factor, MIN_ZOOM, MAX_ZOOM);
    this.#engine.yieldCameraToUser();
    this.#engine.setView(zoomAround(view, ...this.#onCanvas(point), zoom));
    this.#engine.markDirty();
  }
}

/** How much of a notch of a mouse's wheel an event stands for; nothing when it goes to the side. */
function notchesOf({ deltaX, deltaY, deltaMode, ctrlKey }: WheelEvent): number {
  const way = Math.abs(deltaY);
  if (way <= Math.abs(deltaX)) return 0;
  if (deltaMode !== WheelEvent.DOM_DELTA_PIXEL) return 1;
  return Math.min(1, way / (ctrlKey ? PINCH_NOTCH_PX : NOTCH_PX));
}

function pointOf(event: MouseEvent): Point {
  return { x: event.clientX, y: event.clientY };
}
