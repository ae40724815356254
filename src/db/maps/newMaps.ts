import type { Mindmap, MindmapNode, TreeItem } from '../../shared/records/mindmap.ts';
import { storeTogether } from '../storeTogether.ts';
import { newBranches } from './edits.ts';
import { createMindmap, getMindmap } from './mindmaps.ts';
import { insertNode, mapStep } from './rows.ts';

/** A map whose root has its title, with a whole tree below. */
export function createMapOfTree(
  root: Pick<MindmapNode, 'title'> & Partial<Pick<MindmapNode, 'source_doc' | 'source_chunk'>>,
  items: readonly TreeItem[],
): Mindmap {
  return storeTogether(() => {
    const { id: mindmap_id } = createMindmap({ title: root.title });
    mapStep(mindmap_id, () =>
      newBranches(insertNode({ ...root, mindmap_id, node_type: 'root' }).after, items),
    );
    return getMindmap(mindmap_id)!;
  });
}
