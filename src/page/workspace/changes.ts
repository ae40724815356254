/** How a change that the host has made reaches the stores of an open map. */
import { batch } from 'solid-js';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { LightNode } from '../../shared/records/mindmap.ts';
import { descendants } from '../../shared/tree.ts';
import type { MindmapStore } from '../canvas/stores.ts';

/** 1 for each folded card, 0 for each open one, by key. Auto-collapse folds and unfolds on this page alone. */
export type Folding = ReadonlyMap<string, number>;

/** How the cards of a change are folded on this page now. */
export function shownFolding({ mindmapState }: MindmapStore, { nodes }: MapChange): Folding {
  const shown = nodes.flatMap(({ id }) => mindmapState.nodes.get(String(id)) ?? []);
  return new Map(shown.map((node) => [String(node.id), node.collapsed]));
}

/** Cards that the change folds, unfolds or brings back are folded as `folding` tells; without a word of it, as stored. */
export function takeIn(mm: MindmapStore, change: MapChange, folding: Folding): void {
  const nodes = new Map(mm.mindmapState.nodes);
  const edges = new Map(mm.mindmapState.edges);

  for (const { id, before, after } of change.nodes) {
    const key = String(id);
    const shown = nodes.get(key);
    const folded = after?.collapsed !== undefined && { collapsed: folding.get(key) ?? after.collapsed };
    if (!after) nodes.delete(key);
    else if (!before) nodes.set(key, { ...after, ...folded });
    else if (shown) {
      nodes.set(key, { ...shown, ...after, ...folded });
      shiftBelow(shown, (after.level ?? shown.level) - shown.level);
    }
  }
  for (const { id, before, after } of change.edges) {
    const key = String(id);
    const shown = edges.get(key);
    if (!after) edges.delete(key);
    else if (!before) edges.set(key, after);
    else if (shown) edges.set(key, { ...shown, ...after });
  }
  batch(() => {
    mm.setNodes(nodes);
    mm.setEdges(edges);
  });

  /** What hangs below a card moves by as many levels as the card. */
  function shiftBelow({ id }: LightNode, levels: number): void {
    if (levels === 0) return;
    for (const node of descendants(new Map(nodes), id)) {
      nodes.set(String(node.id), { ...node, level: node.level + levels });
    }
  }
}

/** Whether cards have come, gone, moved or been folded, so that the map needs a new layout. */
export function isRearranged({ nodes }: MapChange): boolean {
  return nodes.some(
    ({ before, after }) =>
      !before || !after || ['parent_id', 'sort_order', 'collapsed'].some((field) => field in after),
  );
}
