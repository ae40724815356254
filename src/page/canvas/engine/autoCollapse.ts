/** Which branches are open: the path to the selected node, or to a node that must be shown. Nothing here is stored. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { ancestors, type NodeMap, nodeById } from '../../../shared/tree.ts';
import type { CanvasScope } from '../scope.ts';

/** The first selected node with its ancestors, null without one. */
function selectedPathIds(nodes: NodeMap, selected: ReadonlySet<string>): Set<string> | null {
  const [first] = selected;
  const path = first === undefined ? [] : ancestorPath(nodes, first);
  return path.length > 0 ? new Set(path.map((node) => String(node.id))) : null;
}

/** The node and its ancestors. Nothing leads to a node whose parents form a loop: it has no place on the map. */
function ancestorPath(nodes: NodeMap, id: string): LightNode[] {
  const node = nodeById(nodes, id);
  const path = node ? [node, ...ancestors(nodes, id)] : [];
  const top = path.at(-1);
  return top?.parent_id != null && nodeById(nodes, top.parent_id) ? [] : path;
}

/** Opens the node and everything above it; null when nothing was folded. */
function expandPathTo(nodes: NodeMap, id: string): NodeMap | null {
  const open = new Set(ancestorPath(nodes, id).map((node) => String(node.id)));
  return withFolding(nodes, (node, key) => (open.has(key) ? 0 : node.collapsed));
}

/** Folds every node but those on the path; null when that changes nothing. */
function openOnlyPath(nodes: NodeMap, path: ReadonlySet<string>): NodeMap | null {
  return withFolding(nodes, (_, key) => (path.has(key) ? 0 : 1));
}

/** A copy with each node folded as told, null when every node already is. */
function withFolding(nodes: NodeMap, foldedOf: (node: LightNode, key: string) => number): NodeMap | null {
  let changed: Map<string, LightNode> | null = null;
  for (const [key, node] of nodes) {
    const collapsed = foldedOf(node, key);
    if (collapsed === node.collapsed) continue;
    changed ??= new Map(nodes);
    changed.set(key, { ...node, collapsed });
  }
  return changed;
}

/** A reload brings the stored folding; nodes that are still there keep what this page shows. */
export function keepFolding(loaded: NodeMap, shown: NodeMap): NodeMap {
  return withFolding(loaded, (node, key) => shown.get(key)?.collapsed ?? node.collapsed) ?? loaded;
}

export function createAutoCollapse({ mm, cv }: Pick<CanvasScope, 'mm' | 'cv'>) {
  /** Every node's folding before the mode first changed it. */
  let saved: ReadonlyMap<string, number> | null = null;

  function change(nodes: NodeMap | null): boolean {
    if (nodes) mm.setNodes(nodes);
    return nodes !== null;
  }

  return {
    /** Opens the path to the selected node and folds the rest; whether anything changed. */
    apply(): boolean {
      const { nodes } = mm.mindmapState;
      const { autoCollapseMode, selectedNodeIds } = cv.canvasState;
      const path = autoCollapseMode ? selectedPathIds(nodes, selectedNodeIds) : null;
      if (!path) return false;
      saved ??= new Map(Array.from(nodes, ([key, node]) => [key, node.collapsed]));
      return change(openOnlyPath(nodes, path));
    },
    restore(): boolean {
      const before = saved;
      saved = null;
      const { nodes } = mm.mindmapState;
      return change(before && withFolding(nodes, (node, key) => before.get(key) ?? node.collapsed));
    },
    forget(): void {
      saved = null;
    },
    canShow: (id: string) => ancestorPath(mm.mindmapState.nodes, id).length > 0,
    /** Opens the node and everything above it. */
    reveal: (id: string) => change(expandPathTo(mm.mindmapState.nodes, id)),
    foldAll: (collapsed: 0 | 1) => change(withFolding(mm.mindmapState.nodes, () => collapsed)),
  };
}
