/** Brings the view back to the map when the user has lost it. */
import { callSiteTrace } from '../callSiteTrace.ts';
import { boundsOf, centredOn, type Rect, rectsMeet, type Size, type View, worldInView } from '../geometry.ts';

/** Finds the lost map and says so in the log; null when there is nothing to find, or it is already there. */
export function rescueView(boxes: readonly Rect[], view: View, size: Size, playing: boolean): View | null {
  const found = recoverIntoView(boxes, view, size);
  if (!found) {
    console.warn('[导图消失问题调试] 可见节点连一个有限坐标都没有，回位放弃', {
      可见数: boxes.length,
      zoom: view.zoom,
    });
    return null;
  }
  if (found.panX === view.panX && found.panY === view.panY) return null;
  const { x, y, w, h } = boundsOf(boxes)!;
  console.info('[导图消失问题调试] 镜头不在图上，已自动搬回可见内容中心', {
    镜头: { zoom: Number(view.zoom.toFixed(3)), 原pan: roundedPan(view), 新pan: roundedPan(found) },
    可见数: boxes.length,
    图上框: [x, y, x + w, y + h].map(Math.round),
    放映: playing,
    调用处: callSiteTrace(),
  });
  return found;
}

function roundedPan({ panX, panY }: View): [number, number] {
  return [Math.round(panX), Math.round(panY)];
}

/**
 * The view at the same zoom with the middle of all cards in its centre. That middle is often a gap between cards; then
 * the card nearest to it takes its place. Null when no card has a place.
 */
export function recoverIntoView(boxes: readonly Rect[], view: View, size: Size): View | null {
  const bounds = boundsOf(boxes);
  if (!bounds) return null;
  const moved = centredOn(bounds, view.zoom, size);
  const inView = worldInView(moved, size);
  if (boxes.some((box) => rectsMeet(box, inView))) return moved;
  const nearest = nearestBox(boxes, bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
  return centredOn(nearest!, view.zoom, size);
}

/** The box whose centre is closest to a point; the earlier one of two. */
function nearestBox(boxes: readonly Rect[], x: number, y: number): Rect | null {
  let nearest: Rect | null = null;
  let shortest = Number.POSITIVE_INFINITY;
  for (const box of boxes) {
    const distance = (box.x + box.w / 2 - x) ** 2 + (box.y + box.h / 2 - y) ** 2;
    if (distance < shortest) {
      shortest = distance;
      nearest = box;
    }
  }
  return nearest;
}
