import type { NodeMap } from '../../shared/tree.ts';
import { type EdgeMap, keyed } from '../canvas/stores.ts';

/** What the database holds of a map now. The edges come second: a node's edge is always written after the node. */
export async function loadMindmapGraph(mindmapId: number): Promise<{ nodes: NodeMap; edges: EdgeMap }> {
  const nodes = keyed(await desktopAPI.db.getNodes(mindmapId));
  const edges = keyed(await desktopAPI.db.getEdges(mindmapId));
  return { nodes, edges };
}
