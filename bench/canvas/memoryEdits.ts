/** The structural edits on the stores alone, for a map that no database holds. */

import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import type { MapEdits } from '../../src/page/canvas/scope.ts';
import type { CanvasViewStore, MindmapStore } from '../../src/page/workspace/stores.ts';
import { childrenInOrder, descendantIds, isDescendantOf, nextChildSortOrder } from '../../src/shared/tree.ts';

export function createMemoryEdits(
  mm: MindmapStore,
  cv: CanvasViewStore,
  engine: () => CanvasEngine,
): MapEdits {
  const node = (key: string) => mm.mindmapState.nodes.get(key)!;

  function remove(keys: string[]): void {
    const { nodes } = mm.mindmapState;
    const gone = new Set(keys.flatMap((key) => [key, ...descendantIds(nodes, key)]));
    mm.setNodes(new Map(Array.from(nodes).filter(([key]) => !gone.has(key))));
  }

  return {
    async reparent(key, parentKey) {
      const { nodes } = mm.mindmapState;
      const parent = node(parentKey);
      if (node(key).parent_id === parent.id || isDescendantOf(nodes, parentKey, key)) return false;
      const order = nextChildSortOrder(nodes, parentKey);
      const old = [...mm.mindmapState.edges.values()].find((edge) => String(edge.target_node_id) === key)!;
      mm.updateNode(key, { parent_id: parent.id, level: parent.level + 1, sort_order: order });
      mm.addEdge({ ...old, source_node_id: parent.id });
      engine().relayout(parentKey);
      return true;
    },
    async reorder(key, siblingKey, position) {
      const siblings = childrenInOrder(mm.mindmapState.nodes, node(key).parent_id!)
        .map((each) => String(each.id))
        .filter((each) => each !== key);
      siblings.splice(siblings.indexOf(siblingKey) + (position === 'after' ? 1 : 0), 0, key);
      const nodes = new Map(mm.mindmapState.nodes);
      siblings.forEach((each, sort_order) => {
        nodes.set(each, { ...node(each), sort_order });
      });
      mm.setNodes(nodes);
      engine().relayout(siblingKey);
      return true;
    },
    async deleteSelected() {
      const selected = [...cv.canvasState.selectedNodeIds];
      const parent = selected[0] === undefined ? null : node(selected[0]).parent_id;
      remove(selected);
      cv.clearSelection();
      engine().relayout(parent === null ? null : String(parent), 'center-in-viewport');
    },
    async deleteSubtree(key) {
      const parent = node(key).parent_id;
      remove([key]);
      engine().relayout(parent === null ? null : String(parent), 'center-in-viewport');
    },
    async toggleCollapsed(key) {
      mm.updateNode(key, { collapsed: node(key).collapsed ? 0 : 1 });
      engine().relayout(key);
    },
    unfold: (key) => mm.updateNode(key, { collapsed: 0 }),
    async addChild(parentKey, fields) {
      const { nodes } = mm.mindmapState;
      const parent = node(parentKey);
      const id = Math.max(...Array.from(nodes.values(), (each) => each.id)) + 1;
      const title = fields?.title ?? '新节点';
      const sort_order = nextChildSortOrder(nodes, parentKey);
      const child = { ...parent, id, parent_id: parent.id, title, level: parent.level + 1, sort_order };
      mm.updateNode(parentKey, { collapsed: 0 });
      mm.addNode({ ...child, content: fields?.content ?? '', description: '', node_type: 'branch' });
      const edge = [...mm.mindmapState.edges.values()][0]!;
      mm.addEdge({ ...edge, id, source_node_id: parent.id, target_node_id: id });
      engine().relayout(String(id), 'center-in-viewport');
      return String(id);
    },
  };
}
