/**
 * Fingers on the canvas. One is a pointer of its own, with a long press for the context menu and a double tap for a double
 * click; two pinch and move the view. All points are window coordinates.
 */
import { distance, type Point } from '../geometry.ts';

const LONG_PRESS_MS = 550;
/** A finger that wanders further is no long press. */
const LONG_PRESS_SLOP = 10;
const DOUBLE_TAP_MS = 350;
const DOUBLE_TAP_SLOP = 30;
/** The second tap's click is done with by then. */
const DOUBLE_CLICK_DELAY_MS = 50;

interface TouchTarget {
  press(point: Point): void;
  move(point: Point): void;
  release(completed: boolean): void;
  hasMoved(): boolean;
  doubleClick(point: Point): void;
  /** Opens the menu of what lies there, after the press has ended as a click; false when there is none. */
  longPress(point: Point): boolean;
  startPinch(): void;
  /** The middle of the fingers went from one point to another, and their distance grew by a factor. */
  pinch(from: Point, to: Point, factor: number): void;
  endPinch(): void;
}

interface Finger {
  id: number;
  start: Point;
  last: Point;
  menuOpened: boolean;
}

interface Pinch {
  distance: number;
  middle: Point;
}

const pointOf = (touch: Touch): Point => ({ x: touch.clientX, y: touch.clientY });

export function createTouch(target: TouchTarget) {
  let finger: Finger | null = null;
  let pinch: Pinch | null = null;
  let lastTap: { point: Point; time: number } | null = null;
  let longPressTimer = 0;
  let doubleTapTimer = 0;

  function pinchMetrics([first, second]: TouchList): Pinch {
    const a = pointOf(first!);
    const b = pointOf(second!);
    return { distance: distance(a, b), middle: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 } };
  }

  function longPress(): void {
    longPressTimer = 0;
    if (finger && !target.hasMoved()) finger.menuOpened = target.longPress(finger.start);
  }

  function clearLongPress(): void {
    clearTimeout(longPressTimer);
    longPressTimer = 0;
  }

  function endFinger(point: Point, cancelled: boolean): void {
    clearLongPress();
    if (!finger) return;
    const { menuOpened } = finger;
    finger = null;
    const tapped = !cancelled && !menuOpened && !target.hasMoved();
    if (!menuOpened) target.release(!cancelled);
    const now = performance.now();
    const second = tapped && lastTap && now - lastTap.time < DOUBLE_TAP_MS;
    if (second && distance(lastTap!.point, point) < DOUBLE_TAP_SLOP) {
      lastTap = null;
      doubleTapTimer = window.setTimeout(() => target.doubleClick(point), DOUBLE_CLICK_DELAY_MS);
    } else {
      lastTap = tapped ? { point, time: now } : null;
    }
  }

  function endPinch(): void {
    if (pinch) target.endPinch();
    pinch = null;
  }

  return {
    start(event: TouchEvent): void {
      event.preventDefault();
      // That also keeps a text field focused, and the keyboard lying over the map.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      if (event.touches.length >= 2) {
        if (finger) endFinger(finger.last, true);
        if (!pinch) target.startPinch();
        pinch = pinchMetrics(event.touches);
      } else if (!pinch) {
        const touch = event.touches[0]!;
        const point = pointOf(touch);
        finger = { id: touch.identifier, start: point, last: point, menuOpened: false };
        target.press(point);
        longPressTimer = window.setTimeout(longPress, LONG_PRESS_MS);
      }
    },

    move(event: TouchEvent): void {
      event.preventDefault();
      if (pinch && event.touches.length >= 2) {
        const next = pinchMetrics(event.touches);
        const factor = pinch.distance > 0 ? next.distance / pinch.distance : 1;
        target.pinch(pinch.middle, next.middle, factor);
        pinch = next;
      } else if (finger && !pinch) {
        const touches = [...event.touches];
        const touch = touches.find((each) => each.identifier === finger!.id) ?? touches[0];
        if (!touch) return;
        finger.last = pointOf(touch);
        if (distance(finger.last, finger.start) > LONG_PRESS_SLOP) clearLongPress();
        if (!finger.menuOpened) target.move(finger.last);
      }
    },

    end(event: TouchEvent): void {
      event.preventDefault();
      // The finger that is left after a pinch does nothing until it is lifted.
      if (pinch && event.touches.length <= 1) endPinch();
      else if (finger) endFinger(finger.last, false);
    },

    cancel(): void {
      endPinch();
      if (finger) endFinger(finger.last, true);
    },

    cleanup(): void {
      clearLongPress();
      clearTimeout(doubleTapTimer);
    },
  };
}
