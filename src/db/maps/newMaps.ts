/** Maps that are made with all that is on them. */
import type { Mindmap, MindmapCopy, MindmapNode, TreeItem } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { newBranches } from './edits.ts';
import { createMindmap, getMindmap } from './mindmaps.ts';
import { insertEdge, insertNode, mapStep } from './rows.ts';

/** All maps of a backup, or none: begun again after a failure, an import would bring the first ones in twice. */
export function importMindmaps(copies: readonly MindmapCopy[]): Mindmap[] {
  return getDatabase().transaction(() => copies.map(importMindmap))();
}

function importMindmap({ mindmap, nodes, edges }: MindmapCopy): Mindmap {
  const { id: mindmap_id } = createMindmap(mindmap);
  mapStep(mindmap_id, () => {
    const ids: number[] = [];
    for (const { parent, ...node } of nodes) {
      const parent_id = parent === null ? null : ids[parent];
      ids.push(insertNode({ ...node, mindmap_id, parent_id }).id);
    }
    for (const { source, target, edge_type } of edges) {
      insertEdge({ mindmap_id, source_node_id: ids[source]!, target_node_id: ids[target]!, edge_type });
    }
    return {};
  });
  return getMindmap(mindmap_id)!;
}

/** A map whose root has its title, with a whole tree below. */
export function createMapOfTree(
  root: Pick<MindmapNode, 'title'> & Partial<Pick<MindmapNode, 'source_doc' | 'source_chunk'>>,
  items: readonly TreeItem[],
): Mindmap {
  return getDatabase().transaction(() => {
    const { id: mindmap_id } = createMindmap({ title: root.title });
    mapStep(mindmap_id, () =>
      newBranches(insertNode({ ...root, mindmap_id, node_type: 'root' }).after, items),
    );
    return getMindmap(mindmap_id)!;
  })();
}
