import type { NodeChange, NodeTexts } from './records/learning.ts';
import type { MapChange, RowChange, StoredNode } from './records/mapChange.ts';

/** The changes that a model has made in one turn, as the step with which a page can take them back. */
export function appliedStep(mindmapId: number, changes: readonly NodeChange[]): MapChange {
  // The lines between cards follow from their parents, and taking back asks for no version.
  return { mindmap_id: mindmapId, version: 0, nodes: changes.map(rowOf), edges: [] };
}

function rowOf(change: NodeChange): RowChange<StoredNode> {
  const id = change.nodeId;
  switch (change.type) {
    case 'create':
      return { id, before: null, after: { from_question: 0, ...change.undo.createdNode } };
    case 'update': {
      const { before, after } = change.undo;
      return { id, before: only(before, after), after };
    }
    case 'move': {
      const { oldParentId: parent_id, oldLevel: level, oldSortOrder: sort_order, newEdge } = change.undo;
      return { id, before: { parent_id, level, sort_order }, after: { parent_id: newEdge.source_node_id } };
    }
  }
}

/** What the change has left alone may have been written by others since. */
function only(before: NodeTexts, after: Partial<NodeTexts>): Partial<NodeTexts> {
  const fields = Object.keys(after) as (keyof NodeTexts)[];
  const written = fields.filter((field) => after[field] !== before[field]);
  return Object.fromEntries(written.map((field) => [field, before[field]]));
}
