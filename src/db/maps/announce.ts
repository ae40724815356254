import { broadcast } from '../../base/events.ts';
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';

/** Pages that show the map read it again rather than take in a longer change. */
const ROWS_SENT = 100;

/** Tells every page what a step has changed, so that it shows wherever the map is open. Only within `storeTogether` may it be called before the commit. */
export function announceChange(change: MapChange, byModel = false): void {
  if (isUnchanged(change)) return;
  const { mindmap_id, version, nodes, edges } = change;
  const isShort = nodes.length + edges.length <= ROWS_SENT;
  broadcast('mindmap:nodes-changed', {
    mindmap_id,
    version,
    ...(isShort && { change }),
    ...(byModel && { by_model: true }),
  });
}
