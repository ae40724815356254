/** What AI has written on an open map: shown, highlighted, and ready to be undone. */
import { batch } from 'solid-js';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { OpenMap } from './openMap.ts';
import type { UndoManager } from './undo.ts';

export function showAnswer(map: OpenMap, undo: UndoManager, change: MapChange): void {
  const { mm, cv } = map;
  const made = change.nodes.flatMap(({ before, after }) => (before || !after ? [] : after));
  batch(() => {
    undo.recordAnswer(map.show(change));
    cv.setHighlightedNodes(new Set(change.nodes.flatMap(({ id, after }) => (after ? String(id) : []))));
    const parent = made.length > 0 && String(made[0]!.parent_id);
    if (!parent) return;
    mm.updateNode(parent, { collapsed: 0 });
    map.relayout(parent);
  });
}
