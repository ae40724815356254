/**
 * What edits and undo steps are made of. A change goes to the database first, and to the store when that has succeeded.
 * When a later call of it fails, the calls before it are taken back, the last one first.
 */
import { batch } from 'solid-js';
import type {
  EdgeInput,
  MindmapEdge,
  MindmapNode,
  NodeInput,
  NodesAndEdges,
} from '../../shared/records/mindmap.ts';
import {
  descendantIds,
  descendants,
  isDescendantOf,
  type NodeMap,
  nextChildSortOrder,
} from '../../shared/tree.ts';
import { keepFolding } from '../canvas/engine/autoCollapse.ts';
import { type EdgeMap, keyed, type MindmapStore } from '../canvas/stores.ts';

export type NodeFields = Partial<
  Pick<MindmapNode, 'title' | 'content' | 'description' | 'parent_id' | 'level' | 'sort_order' | 'collapsed'>
>;
/** New values by node key. */
type FieldChanges = ReadonlyMap<string, NodeFields>;

type TakeBackLater = (call: () => Promise<unknown>) => void;

async function allOrNothing<T>(work: (orTakeBack: TakeBackLater) => Promise<T>): Promise<T> {
  const done: (() => Promise<unknown>)[] = [];
  try {
    return await work((call) => done.push(call));
  } catch (error) {
    for (const takeBack of done.reverse()) {
      await takeBack().catch((failure) => console.error('Failed to take back a half-done change:', failure));
    }
    throw error;
  }
}

/** The values that a record has now for the fields of a change. */
export function sameFields(node: MindmapNode, fields: NodeFields): NodeFields {
  return Object.fromEntries(Object.keys(fields).map((field) => [field, node[field as keyof NodeFields]]));
}

/** Those of the new values that a record doesn't have yet. */
export function changedFields(node: MindmapNode, fields: NodeFields): NodeFields {
  return Object.fromEntries(
    Object.entries(fields).filter(([field, value]) => value !== node[field as keyof NodeFields]),
  );
}

/** Sends all calls at once: one after another, a large subtree would take seconds over Wi-Fi. */
async function sendFields(
  nodes: NodeMap,
  changes: FieldChanges,
  orTakeBack: TakeBackLater,
): Promise<FieldChanges> {
  const stored = new Map<string, NodeFields>();
  const calls = Array.from(changes, async ([key, fields]) => {
    const node = nodes.get(key)!;
    const record = await desktopAPI.db.updateNode({ id: node.id, ...fields });
    stored.set(key, sameFields(record, fields));
    orTakeBack(() => desktopAPI.db.updateNode({ id: node.id, ...sameFields(node, fields) }));
  });
  for (const call of await Promise.allSettled(calls)) if (call.status === 'rejected') throw call.reason;
  return stored;
}

/** Gives the values as they are stored: the host turns a plain description into a deck. */
export async function changeFields(mm: MindmapStore, changes: FieldChanges): Promise<FieldChanges> {
  const stored = await allOrNothing((orTakeBack) => sendFields(mm.mindmapState.nodes, changes, orTakeBack));
  mm.updateNodes(stored);
  return stored;
}

/** Whether a node may have this parent: it must not hang below itself. */
export function canHangUnder(nodes: NodeMap, nodeId: string, parentId: number | null): boolean {
  if (!nodes.has(nodeId)) return false;
  if (parentId === null) return true;
  return (
    nodes.has(String(parentId)) && String(parentId) !== nodeId && !isDescendantOf(nodes, parentId, nodeId)
  );
}

type Place = Pick<MindmapNode, 'parent_id' | 'level' | 'sort_order'>;

export function lastPlaceUnder(nodes: NodeMap, { id, level }: MindmapNode): Place {
  return { parent_id: id, level: level + 1, sort_order: nextChildSortOrder(nodes, id) };
}

/**
 * Hangs a node with its subtree elsewhere. The edge to its new parent is made from an input, or comes back as the record
 * that it was.
 */
export async function moveNode(
  mm: MindmapStore,
  node: MindmapNode,
  place: Place,
  link: EdgeInput | MindmapEdge | null,
): Promise<{ oldEdge: MindmapEdge | null; newEdge: MindmapEdge | null }> {
  const { nodes, edges } = mm.mindmapState;
  const oldEdge = edgeToParent(edges, node);
  const changes = new Map<string, NodeFields>([[String(node.id), place]]);
  const shift = place.level - node.level;
  if (shift !== 0) {
    for (const { id, level } of descendants(nodes, node.id))
      changes.set(String(id), { level: level + shift });
  }

  const newEdge = await allOrNothing(async (orTakeBack) => {
    await sendFields(nodes, changes, orTakeBack);
    if (oldEdge) {
      await desktopAPI.db.deleteEdge(oldEdge.id);
      orTakeBack(() => restoreEdge(oldEdge));
    }
    if (!link) return null;
    return 'id' in link ? restoreEdge(link) : desktopAPI.db.createEdge(link);
  });

  batch(() => {
    mm.updateNodes(changes);
    if (oldEdge) mm.removeEdge(String(oldEdge.id));
    if (newEdge) mm.addEdge(newEdge);
  });
  return { oldEdge, newEdge };
}

/** Adds a last child, and opens its parent so that it can be seen. */
export async function createChild(
  mm: MindmapStore,
  parent: MindmapNode,
  fields: Omit<NodeInput, 'mindmap_id' | 'parent_id'>,
): Promise<MindmapNode> {
  const place = lastPlaceUnder(mm.mindmapState.nodes, parent);
  const [node, edge] = await allOrNothing(async (orTakeBack) => {
    const created = await desktopAPI.db.createNode({ ...fields, ...place, mindmap_id: parent.mindmap_id });
    orTakeBack(() => desktopAPI.db.deleteNode(created.id));
    return [created, await desktopAPI.db.createEdge(edgeFrom(parent, created.id))] as const;
  });
  batch(() => {
    mm.updateNode(String(parent.id), { collapsed: 0 });
    mm.addRecords({ nodes: [node], edges: [edge] });
  });
  return node;
}

export function edgeFrom(parent: MindmapNode, childId: number): EdgeInput {
  return {
    mindmap_id: parent.mindmap_id,
    source_node_id: parent.id,
    target_node_id: childId,
    edge_type: 'parent_child',
  };
}

function edgeToParent(edges: EdgeMap, { id, parent_id }: MindmapNode): MindmapEdge | null {
  for (const edge of edges.values()) {
    if (edge.target_node_id === id && edge.source_node_id === parent_id) return edge;
  }
  return null;
}

async function restoreEdge(edge: MindmapEdge): Promise<MindmapEdge> {
  const restored = await desktopAPI.db.restoreNodes({ nodes: [], edges: [edge] });
  return restored.edges[0]!;
}

/** What a deletion has taken off the map. */
export interface Deleted {
  records: NodesAndEdges;
  /** The same nodes as the page showed them, for their folding. */
  shown: NodeMap;
}

/**
 * Deletes nodes, none of them below another, each with its subtree. The host gives what it deleted, which can be more
 * than this page knew. What it refuses to delete stays on the map; its errors are given back.
 */
export async function deleteSubtrees(
  mm: MindmapStore,
  tops: readonly MindmapNode[],
): Promise<{ deleted: Deleted; errors: unknown[] }> {
  const { nodes } = mm.mindmapState;
  const results = await Promise.allSettled(tops.map((top) => desktopAPI.db.deleteNode(top.id)));
  const pieces = results.flatMap((each) => (each.status === 'fulfilled' ? each.value : []));
  const errors = results.flatMap((each) => (each.status === 'rejected' ? each.reason : []));
  const gone = new Set<string>();
  for (const [index, { id }] of tops.entries()) {
    if (results[index]!.status === 'rejected') continue;
    for (const key of [String(id), ...descendantIds(nodes, id)]) gone.add(key);
  }
  const deleted = {
    records: {
      nodes: pieces.flatMap((piece) => piece.nodes),
      edges: pieces.flatMap((piece) => piece.edges),
    },
    shown: new Map([...nodes].filter(([key]) => gone.has(key))),
  };
  if (gone.size > 0) mm.removeNodes(gone);
  return { deleted, errors };
}

/** Brings deleted records back under their own ids, folded as they were. */
export async function restoreDeleted(mm: MindmapStore, { records, shown }: Deleted): Promise<void> {
  const { nodes, edges } = await desktopAPI.db.restoreNodes(records);
  mm.addRecords({ nodes: [...keepFolding(keyed(nodes), shown).values()], edges });
}
