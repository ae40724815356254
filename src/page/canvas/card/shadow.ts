/**
 * The soft shadow around a card, from a small picture of one whose corners stay and whose sides are stretched. Letting
 * the canvas blur every card anew takes most of a frame where no graphics processor helps, and on phones.
 */
import { clearShadow, roundRectPath } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import { activeCanvasTheme } from '../theme.ts';
import { CARD_RADIUS } from './metrics.ts';

interface ShadowLook {
  color: string;
  /** In device pixels at every zoom, as the canvas counts it. */
  blur: number;
  offsetY: number;
}

interface ShadowPicture {
  canvas: HTMLCanvasElement;
  radius: number;
  /** From the picture's edge to where its sides can be stretched. */
  corner: number;
  /** How far the shadow reaches beyond the card. */
  reach: number;
}

/** One for each look; the next zoom step paints it anew. */
const pictures = new Map<string, ShadowPicture>();

/** Leaves out what the card itself covers. */
export function drawCardShadow(context: CanvasRenderingContext2D, card: Rect, look: ShadowLook): void {
  const { a: scale, e, f } = context.getTransform();
  const picture = shadowPicture(look, CARD_RADIUS * scale);
  const { canvas, corner, reach } = picture;
  const left = card.x * scale + e - reach;
  const top = card.y * scale + f + look.offsetY - reach;
  const innerWidth = card.w * scale + 2 * reach - 2 * corner;
  const innerHeight = card.h * scale + 2 * reach - 2 * corner;
  if (innerWidth < 1 || innerHeight < 1) {
    drawBlurred(context, card.x, card.y, card.w, card.h, CARD_RADIUS, look);
    return;
  }
  const columns = [
    { from: 0, size: corner, at: left, width: corner },
    { from: corner, size: 1, at: left + corner, width: innerWidth },
    { from: corner + 1, size: corner, at: left + corner + innerWidth, width: corner },
  ];
  const rows = [
    { from: 0, size: corner, at: top, height: corner },
    { from: corner, size: 1, at: top + corner, height: innerHeight },
    { from: corner + 1, size: corner, at: top + corner + innerHeight, height: corner },
  ];
  context.save();
  context.setTransform(1, 0, 0, 1, 0, 0);
  for (const [i, x] of columns.entries()) {
    for (const [j, y] of rows.entries()) {
      if (i === 1 && j === 1) continue;
      context.drawImage(canvas, x.from, y.from, x.size, y.size, x.at, y.at, x.width, y.height);
    }
  }
  context.restore();
}

function shadowPicture(look: ShadowLook, radius: number): ShadowPicture {
  const key = `${look.color} ${look.blur}`;
  const known = pictures.get(key);
  if (known?.radius === radius) return known;
  const canvas = known?.canvas ?? document.createElement('canvas');
  const reach = Math.ceil(look.blur * 1.5);
  const corner = Math.ceil(radius) + 2 * reach;
  const size = 2 * corner + 1;
  canvas.width = size;
  canvas.height = size;
  const shape = size - 2 * reach;
  // The shape lies beside the picture, so that only its shadow falls into it.
  const context = canvas.getContext('2d')!;
  context.shadowOffsetX = 2 * size;
  drawBlurred(context, reach - 2 * size, reach, shape, shape, radius, { ...look, offsetY: 0 });
  const picture = { canvas, radius, corner, reach };
  pictures.set(key, picture);
  return picture;
}

function drawBlurred(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
  look: ShadowLook,
): void {
  roundRectPath(context, x, y, width, height, radius);
  context.shadowColor = look.color;
  context.shadowBlur = look.blur;
  context.shadowOffsetY = look.offsetY;
  context.fillStyle = activeCanvasTheme().cardBg;
  context.fill();
  clearShadow(context);
}
