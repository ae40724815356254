/** Maps, their nodes and their edges: the records as the page gets them, and the changes of single ones. */
import type { StoredNode } from '../../shared/records/mapChange.ts';
import type {
  EdgeInput,
  Mindmap,
  MindmapContent,
  MindmapEdge,
  MindmapInput,
  MindmapNode,
  MindmapPatch,
  NodeInput,
  NodePatch,
  OutlineNode,
} from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { TABLES } from '../schema/schema.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds } from '../time.ts';
import { insertRow, updateRow } from '../writeRows.ts';
import {
  type EdgeRow,
  type MindmapRow,
  mapEdgeRow,
  mapMindmapRow,
  mapNodeRow,
  mapStoredNodeRow,
  type NodeRow,
  START_VIEW,
} from './records.ts';
import {
  asGiven,
  asJson,
  insertEdge,
  insertNode,
  mapStep,
  removeEdges,
  storedFields,
  type Writers,
  writeNode,
} from './rows.ts';

const MINDMAP_WRITERS: Writers<MindmapPatch> = {
  title: asGiven,
  description: asGiven,
  visibility: asGiven,
  layout_mode: asGiven,
  view_state: asJson,
};

/** Characters of a text. Whole ones of megabytes would keep the list from every page. */
const LISTED_LENGTH = 10_000;

const LISTED_TEXTS: Partial<Record<string, string>> = {
  title: `SUBSTR(title, 1, ${LISTED_LENGTH})`,
  description: `SUBSTR(description, 1, ${LISTED_LENGTH})`,
  // Half of it would be nothing that can be read.
  view_state: `CASE WHEN OCTET_LENGTH(view_state) <= ${LISTED_LENGTH} THEN view_state END`,
};
const LISTED = Object.keys(TABLES.mindmaps.columns).map(
  (column) => `${LISTED_TEXTS[column] ?? column} AS ${column}`,
);

/** With the beginnings of long texts. */
export function listMindmaps(): Mindmap[] {
  const rows = getDatabase()
    .prepare(`SELECT ${LISTED} FROM mindmaps ORDER BY updated_at DESC, id DESC`)
    .all();
  return (rows as MindmapRow[]).map(mapMindmapRow);
}

export function getMindmap(id: number): Mindmap | null {
  const row = getDatabase().prepare('SELECT * FROM mindmaps WHERE id = ?').get(id);
  return row ? mapMindmapRow(row as MindmapRow) : null;
}

/** A map with all that is on it, as it was at one moment; null when there is no such map. */
export function readMindmap(id: number): MindmapContent | null {
  const mindmap = getMindmap(id);
  return mindmap && { mindmap, nodes: listNodes(id), edges: listEdges(id) };
}

/** Under a new id, or one that was reserved. */
export function createMindmap(input: MindmapInput, id: number | null = null): Mindmap {
  const now = nowUnixSeconds();
  const row = {
    id,
    title: input.title,
    description: input.description ?? '',
    visibility: input.visibility ?? 'private',
    layout_mode: input.layout_mode ?? 'hierarchical',
    view_state: START_VIEW,
    created_at: now,
    updated_at: now,
  };
  return getMindmap(insertRow('mindmaps', row))!;
}

export function updateMindmap(patch: MindmapPatch): Mindmap | null {
  const fields = storedFields(MINDMAP_WRITERS, patch);
  updateRow('mindmaps', patch.id, { ...fields, updated_at: nowUnixSeconds() });
  return getMindmap(patch.id);
}

/** Cards, chats and exams of the map stay: they belong to the learner. */
export function deleteMindmap(id: number): void {
  const database = getDatabase();
  storeTogether(() => {
    database.prepare('DELETE FROM edges WHERE mindmap_id = ?').run(id);
    database.prepare('DELETE FROM nodes WHERE mindmap_id = ?').run(id);
    database.prepare('DELETE FROM model_steps WHERE mindmap_id = ?').run(id);
    database.prepare('DELETE FROM mindmaps WHERE id = ?').run(id);
  });
}

export function listNodes(mindmapId: number): MindmapNode[] {
  const rows = getDatabase()
    .prepare('SELECT * FROM nodes WHERE mindmap_id = ? ORDER BY sort_order, id')
    .all(mindmapId);
  return (rows as NodeRow[]).map(mapNodeRow);
}

/** What a map's tree consists of, without the decks, which weigh a thousand times as much. */
export function listOutline(mindmapId: number): OutlineNode[] {
  const rows = getDatabase()
    .prepare('SELECT id, parent_id, title FROM nodes WHERE mindmap_id = ? ORDER BY sort_order, id')
    .all(mindmapId);
  return rows as OutlineNode[];
}

/** The outline with what each node says: its summary, or its deck when it has none. */
export function listSummaries(mindmapId: number) {
  const rows = getDatabase()
    .prepare(
      `SELECT id, parent_id, title, content, CASE WHEN TRIM(content) = '' THEN description ELSE '' END AS description
       FROM nodes WHERE mindmap_id = ? ORDER BY sort_order, id`,
    )
    .all(mindmapId);
  return rows as Pick<MindmapNode, 'id' | 'parent_id' | 'title' | 'content' | 'description'>[];
}

/** What the newest cards of a map say, the last one first, except for some and for those that say nothing. */
export function listNewestSummaries(mindmapId: number, except: readonly number[], most: number) {
  const rows = getDatabase()
    .prepare(
      `SELECT id, title, COALESCE(content, '') AS content,
         CASE WHEN TRIM(content) <> '' THEN '' ELSE description END AS description
       FROM nodes
       WHERE mindmap_id = ? AND id NOT IN (SELECT value FROM json_each(?)) AND (TRIM(content) <> '' OR description <> '')
       ORDER BY id DESC LIMIT ?`,
    )
    .all(mindmapId, JSON.stringify(except), most);
  return rows as Pick<MindmapNode, 'id' | 'title' | 'content' | 'description'>[];
}

export function getNode(id: number): MindmapNode | null {
  const row = getDatabase().prepare('SELECT * FROM nodes WHERE id = ?').get(id);
  return row ? mapNodeRow(row as NodeRow) : null;
}

/** With the mark of a question. */
export function getStoredNode(id: number): StoredNode | null {
  const row = getDatabase().prepare('SELECT * FROM nodes WHERE id = ?').get(id);
  return row ? mapStoredNodeRow(row as NodeRow) : null;
}

/** In the order of the map, without their decks. */
export function listChildSummaries(parentId: number): Pick<MindmapNode, 'id' | 'title' | 'content'>[] {
  const rows = getDatabase()
    .prepare(
      `SELECT id, title, COALESCE(content, '') AS content FROM nodes WHERE parent_id = ? ORDER BY sort_order, id`,
    )
    .all(parentId);
  return rows as ReturnType<typeof listChildSummaries>;
}

export function findRootId(mindmapId: number): number | null {
  const root = getDatabase()
    .prepare(
      `SELECT id FROM nodes WHERE mindmap_id = ? AND (node_type = 'root' OR parent_id IS NULL)
       ORDER BY sort_order, id`,
    )
    .pluck()
    .get(mindmapId);
  return (root as number | undefined) ?? null;
}

/** The caller keeps `level` and `sort_order` in step with the tree. */
export function createNode(input: NodeInput): MindmapNode {
  const { nodes } = mapStep(input.mindmap_id, () => ({ nodes: [insertNode(input)] }));
  return getNode(nodes[0]!.id)!;
}

/** Fails when no node has the id. */
export function updateNode(patch: NodePatch): MindmapNode {
  const node = getNode(patch.id);
  if (!node) throw new Error(`Node not found: ${patch.id}`);
  mapStep(node.mindmap_id, () => ({ nodes: [writeNode(patch)!] }));
  return getNode(patch.id)!;
}

export function listEdges(mindmapId: number): MindmapEdge[] {
  const rows = getDatabase().prepare('SELECT * FROM edges WHERE mindmap_id = ?').all(mindmapId);
  return (rows as EdgeRow[]).map(mapEdgeRow);
}

/** From its parent; older files may have several. */
export function listLinesTo(nodeId: number): MindmapEdge[] {
  const rows = getDatabase()
    .prepare(`SELECT * FROM edges WHERE target_node_id = ? AND edge_type = 'parent_child' ORDER BY id`)
    .all(nodeId);
  return (rows as EdgeRow[]).map(mapEdgeRow);
}

function getEdge(id: number): MindmapEdge | null {
  const row = getDatabase().prepare('SELECT * FROM edges WHERE id = ?').get(id);
  return row ? mapEdgeRow(row as EdgeRow) : null;
}

export function createEdge(input: EdgeInput): MindmapEdge {
  const { edges } = mapStep(input.mindmap_id, () => ({ edges: [insertEdge(input)] }));
  return getEdge(edges[0]!.id)!;
}

/** Null when it was gone already. */
export function deleteEdge(id: number): MindmapEdge | null {
  const edge = getEdge(id);
  if (edge) mapStep(edge.mindmap_id, () => ({ edges: removeEdges([id]) }));
  return edge;
}
