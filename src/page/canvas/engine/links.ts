/** The grid, the edges between cards, and what shows where a dragged card would be put. */
import { circlePath, strokeWith } from '../brush.ts';
import { drawLabelButton } from '../card/controls.ts';
import { fitTextWithEllipsis } from '../chart/texts.ts';
import { clamp, type Rect, rightMiddle, type Size, toScreenPoint, type View } from '../geometry.ts';
import type { ReorderPosition } from '../stores.ts';
import { activeCanvasTheme } from '../theme.ts';
import type { SceneEdge } from './scene.ts';

const GRID_STEP = 40;
/** Lines that stand closer on screen fade, or they would cover the map like a veil. */
const GRID_FADE_STEP = 24;
const EDGE_WIDTH = 1.5;
/** In screen pixels: a thinner line can't be seen, and a map seen from afar would fall apart. */
const HAIRLINE = 0.75;

export function drawGrid(context: CanvasRenderingContext2D, view: View, size: Size): void {
  const step = GRID_STEP * view.zoom;
  // A line between two pixels would be blurred over both.
  const sharp = (at: number) => Math.round(at) + 0.5;
  context.beginPath();
  for (let x = view.panX % step; x < size.w; x += step) {
    context.moveTo(sharp(x), 0);
    context.lineTo(sharp(x), size.h);
  }
  for (let y = view.panY % step; y < size.h; y += step) {
    context.moveTo(0, sharp(y));
    context.lineTo(size.w, sharp(y));
  }
  context.globalAlpha = Math.min(1, step / GRID_FADE_STEP);
  strokeWith(context, activeCanvasTheme().gridDot, 1);
  context.globalAlpha = 1;
}

const DROP_NAME_FONT = '600 13px system-ui, -apple-system, sans-serif';
const DROP_NAME_HEIGHT = 26;
const DROP_NAME_MAX_WIDTH = 260;
const DROP_NAME_PAD = 12;
const DROP_NAME_GAP = 8;

interface EdgeStyle {
  color?: string;
  width?: number;
  dash?: boolean;
}

const PLAIN_STYLE: EdgeStyle = {};
/** Few styles serve all edges of a map, and a frame draws thousands of edges. */
const edgeStyles = new Map<string, EdgeStyle>([
  ['', PLAIN_STYLE],
  ['{}', PLAIN_STYLE],
]);

function parseEdgeStyle(text: string): EdgeStyle {
  let style = edgeStyles.get(text);
  if (!style) {
    style = readStyle(text);
    edgeStyles.set(text, style);
  }
  return style;
}

function readStyle(text: string): EdgeStyle {
  try {
    return (JSON.parse(text) as EdgeStyle | null) ?? PLAIN_STYLE;
  } catch {
    return PLAIN_STYLE;
  }
}

/** Leaves the parent and enters the child horizontally. */
function traceEdge(context: CanvasRenderingContext2D, from: Rect, to: Rect): void {
  const { x, y } = rightMiddle(from);
  const endY = to.y + to.h / 2;
  const middle = (x + to.x) / 2;
  context.moveTo(x, y);
  context.bezierCurveTo(middle, y, middle, endY, to.x, endY);
}

/**
 * Whether the box around an edge's curve, whose control points lie between its ends, is in view. Asked of every edge of
 * the map in every frame, so it makes no objects.
 */
function isEdgeInView(from: Rect, to: Rect, inView: Rect): boolean {
  const startX = from.x + from.w;
  const startY = from.y + from.h / 2;
  const endY = to.y + to.h / 2;
  return (
    Math.min(startX, to.x) <= inView.x + inView.w &&
    Math.max(startX, to.x) >= inView.x &&
    Math.min(startY, endY) <= inView.y + inView.h &&
    Math.max(startY, endY) >= inView.y
  );
}

/** Draws every edge whose curve can be seen. The one that leads to a dragged card is faint. */
export function drawEdges(
  context: CanvasRenderingContext2D,
  edges: readonly SceneEdge[],
  inView: Rect,
  zoom: number,
  draggedId: string | null,
): void {
  for (const { edge, parent, child } of edges) {
    if (!isEdgeInView(parent.box, child.box, inView)) continue;
    const style = parseEdgeStyle(edge.style);
    context.globalAlpha = child.id === draggedId ? 0.35 : 1;
    context.strokeStyle = style.color ?? activeCanvasTheme().edge;
    context.lineWidth = Math.max(style.width ?? EDGE_WIDTH, HAIRLINE / zoom);
    context.setLineDash(style.dash ? [4, 4] : []);
    context.beginPath();
    traceEdge(context, parent.box, child.box);
    context.stroke();
  }
  context.globalAlpha = 1;
  context.setLineDash([]);
}

export function drawReorderIndicator(
  context: CanvasRenderingContext2D,
  sibling: Rect,
  position: ReorderPosition,
): void {
  const y = position === 'before' ? sibling.y - 4 : sibling.y + sibling.h + 4;
  const left = sibling.x - 8;
  const right = sibling.x + sibling.w + 8;
  const color = activeCanvasTheme().dropBorder;
  context.beginPath();
  context.moveTo(left, y);
  context.lineTo(right, y);
  strokeWith(context, color, 2.5);
  context.fillStyle = color;
  for (const x of [left, right]) {
    circlePath(context, x, y, 4);
    context.fill();
  }
}

/**
 * The name of the card that would take in the dragged one, above the dragged card that hides it. As large on screen at
 * every zoom.
 */
export function drawDropName(
  context: CanvasRenderingContext2D,
  title: string,
  dragged: Rect,
  view: View,
  size: Size,
): void {
  const theme = activeCanvasTheme();
  const corner = toScreenPoint(dragged.x, dragged.y, view);
  context.save();
  context.translate(-view.panX / view.zoom, -view.panY / view.zoom);
  context.scale(1 / view.zoom, 1 / view.zoom);
  context.font = DROP_NAME_FONT;
  const name = fitTextWithEllipsis(context, title, Math.min(DROP_NAME_MAX_WIDTH, size.w - 4 * DROP_NAME_PAD));
  const w = context.measureText(name).width + 2 * DROP_NAME_PAD;
  const x = clamp(corner.x, DROP_NAME_GAP, Math.max(DROP_NAME_GAP, size.w - w - DROP_NAME_GAP));
  const y = Math.max(DROP_NAME_GAP, corner.y - DROP_NAME_HEIGHT - DROP_NAME_GAP);
  const rect = { x, y, w, h: DROP_NAME_HEIGHT };
  drawLabelButton(context, rect, name, theme.priBg, theme.priInk, DROP_NAME_FONT, null, DROP_NAME_HEIGHT / 2);
  context.restore();
}
