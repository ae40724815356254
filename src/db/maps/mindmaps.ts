/** Maps, their nodes and their edges: the records as the page gets them, and the only writer of the three tables. */
import { descriptionToDeckText } from '../../shared/deck.ts';
import type {
  EdgeInput,
  Mindmap,
  MindmapEdge,
  MindmapInput,
  MindmapNode,
  MindmapPatch,
  NodeInput,
  NodePatch,
  NodesAndEdges,
} from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';

const START_VIEW = JSON.stringify({ zoom: 1, panX: 0, panY: 0 });

/** How the fields that an update may change are written, in this order; no other field can be. */
type Writers<Patch> = { [Field in Exclude<keyof Patch, 'id'>]-?: (value: unknown) => unknown };

const asGiven = (value: unknown) => value;
const asFlag = (value: unknown) => (value ? 1 : 0);
const asJson = (value: unknown) => JSON.stringify(value);
const asDeck = (value: unknown) => descriptionToDeckText((value as string | null) ?? '');

const MINDMAP_WRITERS: Writers<MindmapPatch> = {
  title: asGiven,
  description: asGiven,
  visibility: asGiven,
  layout_mode: asGiven,
  view_state: asJson,
};

const NODE_WRITERS: Writers<NodePatch> = {
  parent_id: asGiven,
  node_type: asGiven,
  title: asGiven,
  content: asGiven,
  description: asDeck,
  source_doc: asGiven,
  source_chunk: asGiven,
  style: asJson,
  pos_x: asGiven,
  pos_y: asGiven,
  level: asGiven,
  sort_order: asGiven,
  collapsed: asFlag,
};

/** A node's records don't carry the question flag: remembered here, a restored node gets it back. */
export const deletedQuestionNodes = new Set<number>();

export function listMindmaps(): Mindmap[] {
  const rows = getDatabase().prepare('SELECT * FROM mindmaps ORDER BY updated_at DESC, id DESC').all();
  return (rows as MindmapRow[]).map(mapMindmapRow);
}

export function getMindmap(id: number): Mindmap | null {
  const row = getDatabase().prepare('SELECT * FROM mindmaps WHERE id = ?').get(id);
  return row ? mapMindmapRow(row as MindmapRow) : null;
}

export function createMindmap(input: MindmapInput): Mindmap {
  const now = nowUnixSeconds();
  const { lastInsertRowid } = getDatabase()
    .prepare(
      `INSERT INTO mindmaps (title, description, visibility, layout_mode, view_state, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      input.title,
      input.description ?? '',
      input.visibility ?? 'private',
      input.layout_mode ?? 'hierarchical',
      START_VIEW,
      now,
      now,
    );
  return getMindmap(Number(lastInsertRowid))!;
}

export function updateMindmap(patch: MindmapPatch): Mindmap | null {
  updateRow('mindmaps', MINDMAP_WRITERS, patch);
  return getMindmap(patch.id);
}

/** Cards, chats and exams of the map stay: they belong to the learner. */
export function deleteMindmap(id: number): void {
  const database = getDatabase();
  database.transaction(() => {
    database.prepare('DELETE FROM edges WHERE mindmap_id = ?').run(id);
    database.prepare('DELETE FROM nodes WHERE mindmap_id = ?').run(id);
    database.prepare('DELETE FROM mindmaps WHERE id = ?').run(id);
  })();
}

export function listNodes(mindmapId: number): MindmapNode[] {
  const rows = getDatabase()
    .prepare('SELECT * FROM nodes WHERE mindmap_id = ? ORDER BY sort_order, id')
    .all(mindmapId);
  return (rows as NodeRow[]).map(mapNodeRow);
}

export function getNode(id: number): MindmapNode | null {
  const row = getDatabase().prepare('SELECT * FROM nodes WHERE id = ?').get(id);
  return row ? mapNodeRow(row as NodeRow) : null;
}

/** The caller keeps `level` and `sort_order` in step with the tree. */
export function createNode(input: NodeInput): MindmapNode {
  const now = nowUnixSeconds();
  const { lastInsertRowid } = getDatabase()
    .prepare(
      `INSERT INTO nodes (mindmap_id, parent_id, node_type, title, content, description, source_doc, source_chunk,
         from_question, style, pos_x, pos_y, level, sort_order, collapsed, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      input.mindmap_id,
      input.parent_id ?? null,
      input.node_type ?? 'branch',
      input.title,
      input.content ?? '',
      asDeck(input.description),
      input.source_doc ?? '',
      input.source_chunk ?? '',
      asFlag(input.from_question),
      asJson(input.style ?? {}),
      input.pos_x ?? 0,
      input.pos_y ?? 0,
      input.level ?? 0,
      input.sort_order ?? 0,
      asFlag(input.collapsed),
      now,
      now,
    );
  return getNode(Number(lastInsertRowid))!;
}

/** Fails when no node has the id. */
export function updateNode(patch: NodePatch): MindmapNode {
  updateRow('nodes', NODE_WRITERS, patch);
  const node = getNode(patch.id);
  if (!node) throw new Error(`Node not found: ${patch.id}`);
  return node;
}

/** UNION ends at a node met before: edits from two devices can leave a loop of parents. */
const SUBTREE_SQL = `WITH RECURSIVE subtree(id) AS (
  SELECT ? UNION SELECT nodes.id FROM nodes JOIN subtree ON nodes.parent_id = subtree.id
)`;

/** Whether a node, also one that is still to come, has its place on the map there: not below itself or what is gone. */
export function canHangUnder(parentId: number, nodeId = 0): boolean {
  const place = `${SUBTREE_SQL} SELECT 1 FROM nodes WHERE id = ? AND id NOT IN subtree`;
  return getDatabase().prepare(place).get(nodeId, parentId) !== undefined;
}

/** Deletes a node with everything below it and every edge that touches any of them, and gives what is gone. */
export function deleteNodeTree(id: number): NodesAndEdges {
  const database = getDatabase();
  return database.transaction(() => {
    const edges = database
      .prepare(
        `${SUBTREE_SQL} DELETE FROM edges WHERE source_node_id IN subtree OR target_node_id IN subtree RETURNING *`,
      )
      .all(id) as EdgeRow[];
    const nodes = database
      .prepare(`${SUBTREE_SQL} DELETE FROM nodes WHERE id IN subtree RETURNING *`)
      .all(id) as (NodeRow & { from_question: number })[];
    for (const node of nodes) if (node.from_question) deletedQuestionNodes.add(node.id);
    return { nodes: nodes.map(mapNodeRow), edges: edges.map(mapEdgeRow) };
  })();
}

export function listEdges(mindmapId: number): MindmapEdge[] {
  const rows = getDatabase().prepare('SELECT * FROM edges WHERE mindmap_id = ?').all(mindmapId);
  return (rows as EdgeRow[]).map(mapEdgeRow);
}

export function createEdge(input: EdgeInput): MindmapEdge {
  const row = getDatabase()
    .prepare(
      `INSERT INTO edges (mindmap_id, source_node_id, target_node_id, edge_type, style, created_at)
       VALUES (?, ?, ?, ?, ?, ?) RETURNING *`,
    )
    .get(
      input.mindmap_id,
      input.source_node_id,
      input.target_node_id,
      input.edge_type ?? 'parent_child',
      asJson(input.style ?? {}),
      nowUnixSeconds(),
    );
  return mapEdgeRow(row as EdgeRow);
}

export function deleteEdge(id: number): void {
  getDatabase().prepare('DELETE FROM edges WHERE id = ?').run(id);
}

/** Writes the fields that are present; null counts, undefined does not, since it vanishes on the way from a browser. */
function updateRow<Patch extends { id: number }>(table: string, writers: Writers<Patch>, patch: Patch): void {
  const assignments = ['updated_at = ?'];
  const values: unknown[] = [nowUnixSeconds()];
  for (const [field, write] of Object.entries(writers) as [string, (value: unknown) => unknown][]) {
    const value = patch[field as keyof Patch];
    if (value === undefined) continue;
    assignments.push(`${field} = ?`);
    values.push(write(value));
  }
  getDatabase()
    .prepare(`UPDATE ${table} SET ${assignments.join(', ')} WHERE id = ?`)
    .run(...values, patch.id);
}

type Stored<Row> = {
  [Column in keyof Row]: Column extends 'created_at' | 'updated_at' ? number : Row[Column] | null;
};
type MindmapRow = Stored<Mindmap> & { id: number; title: string };
type NodeRow = Stored<MindmapNode> & { id: number; mindmap_id: number };
type EdgeRow = Stored<MindmapEdge> &
  Pick<MindmapEdge, 'id' | 'mindmap_id' | 'source_node_id' | 'target_node_id'>;

function mapMindmapRow(row: MindmapRow): Mindmap {
  return {
    id: row.id,
    title: row.title,
    description: row.description ?? '',
    visibility: row.visibility ?? 'private',
    layout_mode: row.layout_mode ?? 'hierarchical',
    view_state: row.view_state ?? START_VIEW,
    created_at: unixSecondsToIso(row.created_at),
    updated_at: unixSecondsToIso(row.updated_at),
    version: row.version ?? 1,
    archived: row.archived ?? 0,
  };
}

export function mapNodeRow(row: NodeRow): MindmapNode {
  return {
    id: row.id,
    mindmap_id: row.mindmap_id,
    parent_id: row.parent_id,
    node_type: row.node_type ?? 'branch',
    title: row.title ?? '',
    content: row.content ?? '',
    description: row.description ?? '',
    source_doc: row.source_doc ?? '',
    source_chunk: row.source_chunk ?? '',
    no_cards: row.no_cards ?? 0,
    recall_score: row.recall_score,
    style: row.style ?? '{}',
    pos_x: row.pos_x ?? 0,
    pos_y: row.pos_y ?? 0,
    level: row.level ?? 0,
    sort_order: row.sort_order ?? 0,
    collapsed: row.collapsed ?? 0,
    created_at: unixSecondsToIso(row.created_at),
    updated_at: unixSecondsToIso(row.updated_at),
  };
}

export function mapEdgeRow(row: EdgeRow): MindmapEdge {
  return {
    id: row.id,
    mindmap_id: row.mindmap_id,
    source_node_id: row.source_node_id,
    target_node_id: row.target_node_id,
    edge_type: row.edge_type ?? 'parent_child',
    style: row.style ?? '{}',
    created_at: unixSecondsToIso(row.created_at),
  };
}
