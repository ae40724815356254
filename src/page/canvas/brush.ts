/** The shapes and strokes from which everything on the canvas is painted. */

type Context = CanvasRenderingContext2D;

/** Starts a new path of a rectangle with round corners, ready to fill or stroke. Too large a radius is cut by the canvas. */
export function roundRectPath(
  context: Context,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
): void {
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
}

export function circlePath(context: Context, x: number, y: number, radius: number): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
}

export function strokeWith(context: Context, color: string, width: number): void {
  context.strokeStyle = color;
  context.lineWidth = width;
  context.stroke();
}

export function clearShadow(context: Context): void {
  context.shadowColor = 'transparent';
  context.shadowBlur = 0;
  context.shadowOffsetY = 0;
}
