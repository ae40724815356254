/** Points, rectangles and the view: screen = world × zoom + pan, in CSS pixels from the canvas's top-left corner. */

export interface Point {
  x: number;
  y: number;
}

export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Size {
  w: number;
  h: number;
}

export interface View {
  zoom: number;
  panX: number;
  panY: number;
}

export function toWorldPoint(x: number, y: number, view: View): Point {
  return { x: (x - view.panX) / view.zoom, y: (y - view.panY) / view.zoom };
}

export function toScreenPoint(x: number, y: number, view: View): Point {
  return { x: x * view.zoom + view.panX, y: y * view.zoom + view.panY };
}

/** The part of the world on screen, with a margin in screen pixels. */
export function worldInView(view: View, size: Size, margin = 0): Rect {
  const corner = toWorldPoint(-margin, -margin, view);
  return { ...corner, w: (size.w + 2 * margin) / view.zoom, h: (size.h + 2 * margin) / view.zoom };
}

export function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

/** Where the edges to a card's children begin, and its collapse button sits. */
export function rightMiddle({ x, y, w, h }: Rect): Point {
  return { x: x + w, y: y + h / 2 };
}

/** Whether two rectangles meet, edges included. */
export function rectsMeet(a: Rect, b: Rect): boolean {
  return a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;
}

export function inRect(point: Point, rect: Rect): boolean {
  return point.x >= rect.x && point.x <= rect.x + rect.w && point.y >= rect.y && point.y <= rect.y + rect.h;
}

/** The view at a zoom with the middle of a box in its centre. */
export function centredOn(box: Rect, zoom: number, size: Size): View {
  return {
    zoom,
    panX: size.w / 2 - (box.x + box.w / 2) * zoom,
    panY: size.h / 2 - (box.y + box.h / 2) * zoom,
  };
}

/** The same world point stays under the screen point while the zoom changes. */
export function zoomAround(view: View, x: number, y: number, zoom: number): View {
  const world = toWorldPoint(x, y, view);
  return { zoom, panX: x - world.x * zoom, panY: y - world.y * zoom };
}

/** As diagnostic lines name a view. */
export function roundedView({ zoom, panX, panY }: View) {
  return { zoom: Number(zoom.toFixed(3)), panX: Math.round(panX), panY: Math.round(panY) };
}

/** The box around all boxes; null when none of them has a place. */
export function boundsOf(boxes: Iterable<Rect>): Rect | null {
  let left = Number.POSITIVE_INFINITY;
  let top = Number.POSITIVE_INFINITY;
  let right = Number.NEGATIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  for (const { x, y, w, h } of boxes) {
    if (!Number.isFinite(x) || !Number.isFinite(y)) continue;
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + w);
    bottom = Math.max(bottom, y + h);
  }
  return left <= right ? { x: left, y: top, w: right - left, h: bottom - top } : null;
}

/** How far a stretch must move to lie within another one, or, when it is too long, to begin with it. */
export function shiftInto(start: number, length: number, from: number, room: number): number {
  return Math.max(from - start, Math.min(0, from + room - start - length));
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t;
}

export function lerpRect(a: Rect, b: Rect, t: number): Rect {
  return { x: lerp(a.x, b.x, t), y: lerp(a.y, b.y, t), w: lerp(a.w, b.w, t), h: lerp(a.h, b.h, t) };
}
