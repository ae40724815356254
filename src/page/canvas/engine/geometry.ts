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

/** Whether two rectangles meet, edges included. */
export function rectsMeet(a: Rect, b: Rect): boolean {
  return a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;
}

export function inRect(point: Point, rect: Rect): boolean {
  return point.x >= rect.x && point.x <= rect.x + rect.w && point.y >= rect.y && point.y <= rect.y + rect.h;
}

/** The same world point stays under the screen point while the zoom changes. */
export function zoomAround(view: View, x: number, y: number, zoom: number): View {
  const world = toWorldPoint(x, y, view);
  return { zoom, panX: x - world.x * zoom, panY: y - world.y * zoom };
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
