/**
 * Fingers on the canvas. One that sets off at once moves the view, as on any page; one that rests first takes what lies
 * there, as the mouse does. One that stays is a tap, or a long press for the context menu; when it sets off after all, the
 * menu makes way. Two pinch and move the view. All points are window coordinates.
 */
import { distance, type Point } from '../geometry.ts';

/** A finger that rests this long before it sets off doesn't mean to scroll. */
const REST_MS = 200;
/** A resting finger trembles by less. */
const REST_SLOP = 3;
const LONG_PRESS_MS = 550;
/** A finger that wanders further is no tap and no long press. */
const TAP_SLOP = 10;
const DOUBLE_TAP_MS = 350;
const DOUBLE_TAP_SLOP = 30;

interface TouchTarget {
  /** From this point on the view follows the finger. */
  takeView(point: Point): void;
  /** From this point on the finger drags what lies there. */
  take(point: Point): void;
  move(point: Point): void;
  release(completed: boolean): void;
  /** The second tap at one place also makes a double tap. */
  tap(point: Point, isSecond: boolean): void;
  /** Opens the menu of what lies there; false when there is none. */
  longPress(point: Point): boolean;
  /** Closes that menu, and from this point on the finger drags what it was about. */
  takeFromMenu(point: Point): void;
  startPinch(): void;
  /** The middle of the fingers went from one point to another, and their distance grew by a factor. */
  pinch(from: Point, to: Point, factor: number): void;
  endPinch(): void;
}

interface Finger {
  id: number;
  start: Point;
  last: Point;
  startTime: number;
  /** Whether it had rested when it set off; unknown until then. */
  rested?: boolean;
  doing: 'nothing' | 'dragging' | 'menu';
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

  function pinchMetrics([first, second]: TouchList): Pinch {
    const a = pointOf(first!);
    const b = pointOf(second!);
    return { distance: distance(a, b), middle: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 } };
  }

  function longPress(): void {
    if (finger?.doing === 'nothing' && target.longPress(finger.start)) finger.doing = 'menu';
  }

  function moveFinger(moved: Finger, time: number): void {
    const way = distance(moved.last, moved.start);
    // The times of the events count: a busy page hears of them late.
    if (way >= REST_SLOP) moved.rested ??= time - moved.startTime >= REST_MS;
    if (moved.doing !== 'dragging' && way > TAP_SLOP) {
      clearTimeout(longPressTimer);
      if (moved.doing === 'menu') target.takeFromMenu(moved.start);
      else if (moved.rested) target.take(moved.start);
      else target.takeView(moved.start);
      moved.doing = 'dragging';
    }
    if (moved.doing === 'dragging') target.move(moved.last);
  }

  /** Without the time at which it was lifted, the finger was taken away. */
  function endFinger(time?: number): void {
    clearTimeout(longPressTimer);
    const ended = finger;
    finger = null;
    if (ended?.doing === 'dragging') target.release(time !== undefined);
    if (ended?.doing === 'nothing' && time !== undefined) tap(ended.start, time);
    else lastTap = null;
  }

  function tap(point: Point, time: number): void {
    const isSecond =
      lastTap !== null &&
      time - lastTap.time < DOUBLE_TAP_MS &&
      distance(lastTap.point, point) < DOUBLE_TAP_SLOP;
    lastTap = isSecond ? null : { point, time };
    target.tap(point, isSecond);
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
        endFinger();
        if (!pinch) target.startPinch();
        pinch = pinchMetrics(event.touches);
      } else if (!pinch) {
        const touch = event.touches[0]!;
        const point = pointOf(touch);
        finger = {
          id: touch.identifier,
          start: point,
          last: point,
          startTime: event.timeStamp,
          doing: 'nothing',
        };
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
        moveFinger(finger, event.timeStamp);
      }
    },

    end(event: TouchEvent): void {
      event.preventDefault();
      // The finger that is left after a pinch does nothing until it is lifted.
      if (pinch && event.touches.length <= 1) endPinch();
      else if (finger) endFinger(event.timeStamp);
    },

    cancel(): void {
      endPinch();
      endFinger();
    },

    isPinching: () => pinch !== null,
    cleanup: () => clearTimeout(longPressTimer),
  };
}
