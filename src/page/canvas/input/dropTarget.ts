/** What releasing a dragged card would do. */
import type { SceneCard } from '../engine/scene.ts';
import { inRect, type Point } from '../geometry.ts';
import type { Drop } from '../stores.ts';
import { topmostCard } from './hitTests.ts';

/** The outer parts of a sibling take the card beside it, the middle takes it in. */
const REORDER_BAND = 0.3;

/** The point is a world point. `own` holds the dragged card and all below it, on which it is never dropped. */
export function detectDropTarget(
  dragged: SceneCard,
  point: Point,
  cards: ReadonlyMap<string, SceneCard>,
  own: ReadonlySet<string>,
): Drop | null {
  if (dragged.node.node_type === 'root') return null;
  const target = topmostCard(cards, (card) => inRect(point, card.box) && !own.has(card.id));
  if (!target) return null;

  const { id, node, box } = target;
  const siblings = node.parent_id !== null && node.parent_id === dragged.node.parent_id;
  const band = REORDER_BAND * box.h;
  if (siblings && point.y - box.y < band) return { action: 'reorder', targetId: id, position: 'before' };
  if (siblings && point.y - box.y > box.h - band)
    return { action: 'reorder', targetId: id, position: 'after' };
  return { action: 'reparent', targetId: id };
}
