/** How a new layout is set down so that the user keeps sight of one card: the nodes move, never the camera. */
import { callSiteTrace } from '../callSiteTrace.ts';
import { type Point, roundedView, type Size, toWorldPoint, type View } from '../geometry.ts';
import type { TreeLayout } from '../layout.ts';
import type { Scene, SceneCard } from './scene.ts';

/** The anchor stays where it is on screen, or its card comes to the middle of the view. */
export type AnchorMode = 'keep-position' | 'center-in-viewport';

/** Of a card that is too large for the view one sees where it begins, beside the tabs and below the search bar. */
const ROOM_BEFORE = { x: 40, y: 60 };

interface Anchoring {
  layout: TreeLayout;
  scene: Scene;
  /** Whether a card is drawn where the user expects it: not before it has appeared, nor while their hand moves it. */
  isSteady(card: SceneCard): boolean;
  view: View;
  size: Size;
}

/**
 * How far the whole layout moves for its anchor. An anchor without a place, or one that is not steady and so has nothing
 * to keep, gives way to the card nearest to the middle of the view, which then stays where it is. On a map that was empty
 * there is none: the first card, its root, comes to the middle.
 */
export function anchorShift(on: Anchoring, anchorId: string | null, mode: AnchorMode): Point {
  const { layout, scene, isSteady } = on;
  const anchor = layout.nodes.findIndex((node) => String(node.id) === anchorId);
  if (anchor >= 0 && mode === 'center-in-viewport') return shiftToMiddle(on, anchor);
  const kept = anchor >= 0 && isSteady(scene.cards.get(anchorId!)!) ? anchor : nearestSteadyCard(on);
  if (kept < 0) return layout.nodes.length > 0 ? shiftToMiddle(on, 0) : { x: 0, y: 0 };
  const card = scene.cards.get(String(layout.nodes[kept]!.id))!;
  const shift = { x: card.box.x - layout.xs[kept]!, y: card.box.y - layout.ys[kept]! };
  if (anchor < 0) logAnchorRescue(on, anchorId, card.id, shift);
  return shift;
}

function shiftToMiddle({ layout, scene, view, size }: Anchoring, index: number): Point {
  const { width, height } = scene.cards.get(String(layout.nodes[index]!.id))!.measure;
  const left = Math.max((size.w - width * view.zoom) / 2, ROOM_BEFORE.x);
  const top = Math.max((size.h - height * view.zoom) / 2, ROOM_BEFORE.y);
  const corner = toWorldPoint(left, top, view);
  return { x: corner.x - layout.xs[index]!, y: corner.y - layout.ys[index]! };
}

/** The steady card whose corner is closest to the middle of the view, by its place in the layout; −1 without one. */
function nearestSteadyCard({ layout, scene, isSteady, view, size }: Anchoring): number {
  const centre = toWorldPoint(size.w / 2, size.h / 2, view);
  let nearest = -1;
  let shortest = Number.POSITIVE_INFINITY;
  for (const [index, node] of layout.nodes.entries()) {
    const card = scene.cards.get(String(node.id))!;
    if (!isSteady(card)) continue;
    const { x, y } = card.box;
    const distance = (x - centre.x) ** 2 + (y - centre.y) ** 2;
    if (distance >= shortest) continue;
    shortest = distance;
    nearest = index;
  }
  return nearest;
}

function logAnchorRescue(
  { layout, view }: Anchoring,
  given: string | null,
  chosen: string,
  shift: Point,
): void {
  console.info('[导图消失问题调试] 锚点用不上，换成离镜头中心最近的已排布节点', {
    原锚点: given,
    原因: given === null ? '调用方没给锚点' : '这个节点这一趟没排出坐标（被折叠或回想藏住了）',
    换成: chosen,
    不换成就会跳: { x: Math.round(shift.x), y: Math.round(shift.y) },
    镜头: roundedView(view),
    节点数: layout.nodes.length,
    调用处: callSiteTrace(),
  });
}
