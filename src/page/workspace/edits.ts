/** The edits of an open map: database, store, one undo entry, one layout. They run one after another. */
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { ancestors, childrenInOrder, hasChildren } from '../../shared/tree.ts';
import type { MapEdits, NewChildFields } from '../canvas/scope.ts';
import type { ReorderPosition } from '../canvas/stores.ts';
import {
  canHangUnder,
  changedFields,
  changeFields,
  createChild,
  deleteSubtrees,
  edgeFrom,
  lastPlaceUnder,
  moveNode,
  type NodeFields,
  sameFields,
} from './changes.ts';
import type { OpenMap } from './openMap.ts';
import type { UndoManager } from './undo.ts';

interface WorkspaceEdits extends MapEdits {
  /** Writes a node's texts. Rejects when that fails, so that the dialog in which they were typed can keep them. */
  editNode(nodeId: string, fields: NodeFields): Promise<void>;
}

const NEW_CHILD: NewChildFields = { title: '新节点', content: '', from_question: false };

export function createMapEdits(map: OpenMap, undo: UndoManager): WorkspaceEdits {
  const { mm, cv } = map;
  const nodeOf = (key: string) => mm.mindmapState.nodes.get(key);

  /** Runs an edit in its turn. A failed one is logged under its name, and the page looks at the database again. */
  function edit<T>(failure: string, refused: T, work: () => Promise<T>): Promise<T> {
    return map.inTurn(work).catch((error) => {
      console.error(failure, error);
      map.reload();
      return refused;
    });
  }

  async function reparent(nodeId: string, parentId: string): Promise<boolean> {
    const { nodes } = mm.mindmapState;
    const node = nodes.get(nodeId);
    const parent = nodes.get(parentId);
    if (!node || !parent || node.parent_id === parent.id) return false;
    if (!canHangUnder(nodes, nodeId, parent.id)) return false;
    const place = lastPlaceUnder(nodes, parent);
    const { oldEdge, newEdge } = await moveNode(mm, node, place, edgeFrom(parent, node.id));
    undo.recordReparent(nodeId, node.parent_id, node.level, node.sort_order, oldEdge, newEdge!);
    map.relayout(parentId);
    return true;
  }

  async function reorder(nodeId: string, siblingId: string, position: ReorderPosition): Promise<boolean> {
    const node = nodeOf(nodeId);
    if (!node || node.parent_id === null) return false;
    const siblings = childrenInOrder(mm.mindmapState.nodes, node.parent_id).filter((each) => each !== node);
    const index = siblings.findIndex((each) => String(each.id) === siblingId);
    if (index < 0) return false;
    siblings.splice(position === 'before' ? index : index + 1, 0, node);
    const moved = siblings.flatMap((each, sort_order): [string, NodeFields][] =>
      each.sort_order === sort_order ? [] : [[String(each.id), { sort_order }]],
    );
    if (moved.length === 0) return false;
    await changeFields(mm, new Map(moved));
    undo.recordReorder(siblings.map((each) => ({ nodeId: String(each.id), before: each.sort_order })));
    map.relayout(siblingId);
    return true;
  }

  /** Whether anything was deleted. */
  async function deleteAll(given: MindmapNode[], failure: string): Promise<boolean> {
    const { nodes } = mm.mindmapState;
    const ids = new Set(given.map((node) => node.id));
    const tops = given.filter((node) => !ancestors(nodes, node.id).some((above) => ids.has(above.id)));
    if (tops.length === 0) return false;
    const { deleted, errors } = await deleteSubtrees(mm, tops);
    for (const error of errors) console.error(failure, error);
    if (errors.length > 0) map.reload();
    if (deleted.shown.size === 0) return false;
    undo.recordDeleteSubtree(deleted);
    return true;
  }

  function centreParentOf(deleted: MindmapNode[]): void {
    const parentId = deleted.map((node) => String(node.parent_id)).find(nodeOf);
    if (parentId === undefined) map.relayout();
    else map.relayout(parentId, 'center-in-viewport');
  }

  async function addChild(parentId: string, fields: NewChildFields): Promise<string | null> {
    const parent = nodeOf(parentId);
    if (!parent) return null;
    const node = await createChild(mm, parent, { node_type: 'branch', ...fields });
    const key = String(node.id);
    undo.recordCreateNode(key);
    map.relayout(key, 'center-in-viewport');
    return key;
  }

  return {
    reparent: (nodeId, parentId) => edit('Failed to reparent node:', false, () => reparent(nodeId, parentId)),
    reorder: (nodeId, siblingId, position) =>
      edit('Failed to reorder node:', false, () => reorder(nodeId, siblingId, position)),

    deleteSelected: () =>
      edit('Failed to delete node from DB:', undefined, async () => {
        const selected = [...cv.canvasState.selectedNodeIds].flatMap((key) => nodeOf(key) ?? []);
        if (!(await deleteAll(selected, 'Failed to delete node from DB:'))) return;
        cv.clearSelection();
        centreParentOf(selected);
      }),
    deleteSubtree: (nodeId) =>
      edit('Failed to delete node:', undefined, async () => {
        const node = nodeOf(nodeId);
        if (node && (await deleteAll([node], 'Failed to delete node:'))) centreParentOf([node]);
      }),

    toggleCollapsed: (nodeId) =>
      edit('Failed to toggle collapse:', undefined, async () => {
        const node = nodeOf(nodeId);
        if (!node || !hasChildren(mm.mindmapState.nodes, nodeId)) return;
        await changeFields(mm, new Map([[nodeId, { collapsed: 1 - node.collapsed }]]));
        undo.recordToggleCollapse(nodeId, node.collapsed);
        map.relayout(nodeId);
      }),
    unfold(nodeId) {
      if (!nodeOf(nodeId)?.collapsed) return;
      undo.recordToggleCollapse(nodeId, 1);
      mm.updateNode(nodeId, { collapsed: 0 });
    },

    addChild: (parentId, fields = NEW_CHILD) =>
      edit('Failed to add child node:', null, () => addChild(parentId, fields)),

    editNode: (nodeId, fields) =>
      map
        .inTurn(async () => {
          const node = nodeOf(nodeId);
          if (!node) throw new Error('这个节点已经不在了');
          // Another device may have written the fields that nobody has changed here.
          const changed = changedFields(node, fields);
          if (Object.keys(changed).length === 0) return;
          const stored = await changeFields(mm, new Map([[nodeId, changed]]));
          undo.recordEditNode(nodeId, sameFields(node, changed), stored.get(nodeId)!);
        })
        .catch((error) => {
          map.reload();
          throw error;
        }),
  };
}
