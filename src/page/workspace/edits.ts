/** The edits of an open map: the host makes the change, then the page shows it, with one undo step and one layout. */
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';
import type { LightNode, MindmapNode } from '../../shared/records/mindmap.ts';
import { hasChildren, isDescendantOf } from '../../shared/tree.ts';
import type { MapEdits, NewChildFields } from '../canvas/scope.ts';
import { changeFailed } from './failures.ts';
import type { OpenMap } from './openMap.ts';
import type { UndoManager } from './undo.ts';

type NodeTexts = Partial<Pick<MindmapNode, 'title' | 'content' | 'description'>>;

interface WorkspaceEdits extends MapEdits {
  /**
   * Writes a node's texts where they differ from `shown`: a dialog may show the node as it was before the map was read
   * again. Rejects when that fails, so that the dialog in which they were typed can keep them.
   */
  editNode(nodeId: string, texts: NodeTexts, shown?: LightNode): Promise<void>;
}

const NEW_CHILD: NewChildFields = { title: '新节点', content: '', from_question: false };

export function createMapEdits(map: OpenMap, undo: UndoManager): WorkspaceEdits {
  const { mm, cv } = map;
  const nodeOf = (key: string) => mm.mindmapState.nodes.get(key);

  /** Runs an edit in its turn; `refused` is its answer when it fails. */
  function edit<T>(what: string, refused: T, work: () => Promise<T>): Promise<T> {
    return map.inTurn(work).catch((error) => {
      changeFailed(map, what, error);
      return refused;
    });
  }

  /** Whether there was anything left to change. */
  function done(change: MapChange): boolean {
    const step = map.show(change);
    if (isUnchanged(change)) return false;
    undo.record(step);
    return true;
  }

  async function reparent(nodeId: string, parentId: string): Promise<boolean> {
    const node = nodeOf(nodeId);
    if (!node || parentId === String(node.parent_id) || parentId === nodeId) return false;
    if (isDescendantOf(mm.mindmapState.nodes, parentId, nodeId)) return false;
    done(await desktopAPI.db.moveBranch(node.id, Number(parentId)));
    mm.updateNode(parentId, { collapsed: 0 });
    map.relayout(parentId);
    return true;
  }

  async function reorder(nodeId: string, siblingId: string, position: 'before' | 'after'): Promise<boolean> {
    const change = await desktopAPI.db.reorder(Number(nodeId), Number(siblingId), position);
    if (!done(change)) return false;
    map.relayout(siblingId);
    return true;
  }

  async function deleteNodes(keys: Iterable<string>): Promise<void> {
    const nodes = [...keys].flatMap((key) => nodeOf(key) ?? []);
    if (!nodes[0]) return;
    const ids = nodes.map((node) => node.id);
    done(await desktopAPI.db.deleteBranches(nodes[0].mindmap_id, ids));
    const parent = nodes.map((node) => String(node.parent_id)).find(nodeOf);
    if (parent === undefined) map.relayout();
    else map.relayout(parent, 'center-in-viewport');
  }

  async function addChild(parentId: string, fields: NewChildFields): Promise<string | null> {
    const change = await desktopAPI.db.addChild(Number(parentId), fields);
    const key = String(change.nodes[0]!.id);
    done(change);
    mm.updateNode(parentId, { collapsed: 0 });
    map.relayout(key, 'center-in-viewport');
    return key;
  }

  return {
    reparent: (nodeId, parentId) => edit('移动节点', false, () => reparent(nodeId, parentId)),
    reorder: (nodeId, siblingId, position) =>
      edit('移动节点', false, () => reorder(nodeId, siblingId, position)),

    deleteSelected: () => edit('删除节点', undefined, () => deleteNodes(cv.canvasState.selectedNodeIds)),
    deleteSubtree: (nodeId) => edit('删除节点', undefined, () => deleteNodes([nodeId])),

    toggleCollapsed: (nodeId) =>
      edit('折叠节点', undefined, async () => {
        const node = nodeOf(nodeId);
        if (!node || !hasChildren(mm.mindmapState.nodes, nodeId)) return;
        done(await desktopAPI.db.editNode({ id: node.id, collapsed: 1 - node.collapsed }));
        map.relayout(nodeId);
      }),
    unfold(nodeId) {
      const node = nodeOf(nodeId);
      if (!node?.collapsed) return;
      const { id, mindmap_id } = node;
      const unfolded = { id, before: { collapsed: 1 }, after: { collapsed: 0 } };
      const change = { mindmap_id, version: 0, nodes: [unfolded], edges: [] };
      undo.record({ change, folding: new Map([[nodeId, 1]]) });
      mm.updateNode(nodeId, { collapsed: 0 });
    },

    addChild: (parentId, fields = NEW_CHILD) => edit('添加节点', null, () => addChild(parentId, fields)),

    editNode(nodeId, texts, shown = nodeOf(nodeId)) {
      // Another device may have written the texts that nobody has changed here.
      const { changed, over } = changedTexts(shown, texts);
      return map
        .inTurn(async () => {
          if (Object.keys(changed).length === 0) return;
          done(await desktopAPI.db.editNode({ id: Number(nodeId), ...changed, over }));
        })
        .catch((error) => {
          map.reload();
          throw error;
        });
    },
  };
}

/** Texts that differ from those on the card, with what they are written over. */
function changedTexts(
  node: LightNode | undefined,
  texts: NodeTexts,
): { changed: NodeTexts; over: NodeTexts } {
  const fields = (Object.keys(texts) as (keyof NodeTexts)[]).filter(
    (field) => texts[field] !== node?.[field],
  );
  return {
    changed: Object.fromEntries(fields.map((field) => [field, texts[field]])),
    over: Object.fromEntries(fields.map((field) => [field, node?.[field]])),
  };
}
