import type { Mindmap } from '../../shared/records/mindmap.ts';
import { unpackRecords } from '../../shared/records/packedRecords.ts';
import type { NodeMap } from '../../shared/tree.ts';
import { type EdgeMap, keyed } from '../canvas/stores.ts';

export interface MindmapGraph {
  mindmap: Mindmap;
  nodes: NodeMap;
  edges: EdgeMap;
}

/** What the database holds of a map now, without its decks; null when the map is gone. */
export async function loadMindmapGraph(mindmapId: number): Promise<MindmapGraph | null> {
  const content = await desktopAPI.db.openMindmap(mindmapId);
  if (!content) return null;
  const { mindmap, nodes, edges } = content;
  return { mindmap, nodes: keyed(unpackRecords(nodes)), edges: keyed(unpackRecords(edges)) };
}
