import type { NodeMap } from '../../shared/tree.ts';
import { type EdgeMap, keyed } from './stores.ts';

export interface MindmapGraph {
  nodes: NodeMap;
  edges: EdgeMap;
}

/** What the database holds of a map now. The edges come second: a node's edge is always written after the node. */
export async function loadMindmapGraph(mindmapId: number): Promise<MindmapGraph> {
  const nodes = keyed(await desktopAPI.db.getNodes(mindmapId));
  const edges = keyed(await desktopAPI.db.getEdges(mindmapId));
  return { nodes, edges };
}
