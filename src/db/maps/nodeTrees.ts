/** Maps and pieces of them in one transaction: an AI task's result, a map of a backup, deleted nodes coming back. */
import type { StoredNode } from '../../shared/records/mapChange.ts';
import type {
  InsertedTree,
  MindmapEdge,
  MindmapNode,
  NodePatch,
  NodesAndEdges,
  NodeTreeInput,
  TreeItem,
  TreeTarget,
} from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { TABLES } from '../schema/schema.ts';
import { readSetting, writeSetting } from '../settings.ts';
import { isoToUnixSeconds, nowUnixSeconds } from '../time.ts';
import { deleteBranches } from './edits.ts';
import { createEdge, createMindmap, createNode, getMindmap, getNode, updateNode } from './mindmaps.ts';
import { mapEdgeRow, mapNodeRow } from './records.ts';

/** A node's records don't carry the question flag: remembered here, a restored node gets it back. */
const deletedQuestionNodes = new Set<number>();

export function deleteNodeTree(id: number): NodesAndEdges {
  const node = getNode(id);
  if (!node) return { nodes: [], edges: [] };
  const { nodes, edges } = deleteBranches(node.mindmap_id, [id]);
  for (const { id, before } of nodes) if (before!.from_question) deletedQuestionNodes.add(id);
  return {
    nodes: nodes.map(({ before }) => {
      const { from_question, ...node } = before as StoredNode;
      return node;
    }),
    edges: edges.map(({ before }) => before as MindmapEdge),
  };
}

/** What a task has put on a map, kept as a setting: it must outlive a restart and the task's own row. */
interface Insertion {
  at: number;
  mindmap_id: number;
  nodes: number[];
  edges: number[];
}

const INSERTION_KEY = 'inserted_tree_';
/** Pages apply a result within seconds of its event; a week leaves ample room. */
const INSERTION_KEPT_SECONDS = 7 * 24 * 60 * 60;

/**
 * Every connected page hears that a task is done and asks for the insertion. The first call makes the records, the
 * others get the same ones.
 */
export function insertNodeTree(input: NodeTreeInput): InsertedTree {
  const key = `${INSERTION_KEY}${input.task_id}`;
  return getDatabase().transaction(() => {
    let insertion = readSetting(key) as Insertion | null;
    if (!insertion) {
      forgetOldInsertions();
      insertion = insertItems(input, input.items);
      writeSetting(key, insertion);
    }
    return { mindmap: getMindmap(insertion.mindmap_id), ...readByIds(insertion.nodes, insertion.edges) };
  })();
}

/** The same for texts: a phone that wakes up hours later must not write over what was edited since. */
export function writeTaskTexts({ task_id, ...patch }: NodePatch & { task_id: number }): MindmapNode {
  const key = `${INSERTION_KEY}${task_id}`;
  return getDatabase().transaction(() => {
    if (readSetting(key)) {
      const node = getNode(patch.id);
      if (!node) throw new Error('这个节点已经不在了');
      return node;
    }
    const node = updateNode(patch);
    const { id, mindmap_id } = node;
    forgetOldInsertions();
    writeSetting(key, { at: nowUnixSeconds(), mindmap_id, nodes: [id], edges: [] } satisfies Insertion);
    return node;
  })();
}

function insertItems(target: TreeTarget, items: TreeItem[]): Insertion {
  const parent = 'new_map' in target ? createMapWithRoot(target.new_map) : existingParent(target);
  const { mindmap_id } = parent;
  const nodes = 'new_map' in target ? [parent.id] : [];
  const edges: number[] = [];

  const insertBelow = (parentId: number, level: number, children: TreeItem[]): void => {
    for (const [sort_order, { title, content, description, children: below = [] }] of children.entries()) {
      const node_type = below.length > 0 ? 'branch' : 'leaf';
      const node = createNode({
        mindmap_id,
        parent_id: parentId,
        node_type,
        title,
        content,
        description,
        level,
        sort_order,
      });
      nodes.push(node.id);
      edges.push(createEdge({ mindmap_id, source_node_id: parentId, target_node_id: node.id }).id);
      insertBelow(node.id, level + 1, below);
    }
  };
  insertBelow(parent.id, parent.level + 1, items);
  return { at: nowUnixSeconds(), mindmap_id, nodes, edges };
}

type Parent = Pick<MindmapNode, 'id' | 'mindmap_id' | 'level'>;

function createMapWithRoot({ title, ...sources }: { title: string }): Parent {
  const { id } = createMindmap({ title });
  return createNode({ mindmap_id: id, node_type: 'root', title, ...sources });
}

function existingParent({ parent_id, mindmap_id }: { parent_id: number; mindmap_id: number }): Parent {
  const parent = getDatabase()
    .prepare('SELECT id, mindmap_id, COALESCE(level, 0) AS level FROM nodes WHERE id = ? AND mindmap_id = ?')
    .get(parent_id, mindmap_id) as Parent | undefined;
  // Another device may have deleted it while the task ran: its children would never be seen.
  if (!parent) throw new Error('这个节点已经不在了');
  return parent;
}

function forgetOldInsertions(): void {
  getDatabase()
    .prepare(
      `DELETE FROM app_settings WHERE key GLOB '${INSERTION_KEY}*' AND json_extract(value, '$.at') < ?`,
    )
    .run(nowUnixSeconds() - INSERTION_KEPT_SECONDS);
}

/**
 * Puts deleted records back exactly, under their own ids, so that cards, exams and recall scores belong to them again.
 * Records that another device has already restored stay as they are.
 */
export function restoreNodes({ nodes, edges }: NodesAndEdges): NodesAndEdges {
  return getDatabase().transaction(() => {
    insertUnderOwnIds(
      'nodes',
      nodes.map((node) => ({
        ...node,
        from_question: deletedQuestionNodes.has(node.id) ? 1 : 0,
        created_at: isoToUnixSeconds(node.created_at),
        updated_at: isoToUnixSeconds(node.updated_at),
      })),
    );
    insertUnderOwnIds(
      'edges',
      edges.map((edge) => ({ ...edge, created_at: isoToUnixSeconds(edge.created_at) })),
    );
    return readByIds(
      nodes.map((node) => node.id),
      edges.map((edge) => edge.id),
    );
  })();
}

function insertUnderOwnIds(table: 'nodes' | 'edges', rows: { id: number }[]): void {
  const database = getDatabase();
  const columns = Object.keys(TABLES[table].columns);
  const lastGiven =
    database.prepare('SELECT seq FROM sqlite_sequence WHERE name = ?').pluck().get(table) ?? 0;
  const insert = database.prepare(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})
     ON CONFLICT(id) DO NOTHING`,
  );
  for (const row of rows) {
    // An id from the future would later collide with a new record.
    if (!(row.id > 0 && row.id <= (lastGiven as number)))
      throw new Error(`Never stored in ${table}: ${row.id}`);
    insert.run(row);
  }
}

function readByIds(nodeIds: number[], edgeIds: number[]): NodesAndEdges {
  const read = (table: string, ids: number[]) =>
    getDatabase()
      .prepare(`SELECT * FROM ${table} WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id`)
      .all(JSON.stringify(ids)) as never[];
  return {
    nodes: read('nodes', nodeIds).map(mapNodeRow),
    edges: read('edges', edgeIds).map(mapEdgeRow),
  };
}
