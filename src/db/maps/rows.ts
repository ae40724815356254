/** Writes the rows of nodes and edges. Every write tells what its row was before and what it is now. */
import { descriptionToDeckText } from '../../shared/deck.ts';
import type { MapChange, RowChange, StoredNode } from '../../shared/records/mapChange.ts';
import type { EdgeInput, MindmapEdge, NodeInput, NodePatch } from '../../shared/records/mindmap.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { isoToUnixSeconds, nowUnixSeconds } from '../time.ts';
import { insertion, insertRow, updateRow } from '../writeRows.ts';
import { outlastFolding } from './modelSteps.ts';
import { type EdgeRow, mapEdgeRow, mapStoredNodeRow, type NodeRow } from './records.ts';

/** How the fields that an update may change are written, in this order; no other field can be. */
export type Writers<Patch> = { [Field in Exclude<keyof Patch, 'id'>]-?: (value: unknown) => unknown };

export const asGiven = (value: unknown) => value;
export const asJson = (value: unknown) => JSON.stringify(value);
const asFlag = (value: unknown) => (value ? 1 : 0);
const asDeck = (value: unknown) => descriptionToDeckText((value as string | null) ?? '');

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

export type Changed = Pick<MapChange, 'nodes' | 'edges'>;

export interface Written<Row> {
  id: number;
  before: Partial<Row>;
  after: Partial<Row>;
}

let isStepUnderWay = false;

/**
 * Everything that is done to a map at one time: it is written whole or not at all, and counts as one version. A step
 * that is taken within another one is a part of it.
 */
export function mapStep(mindmapId: number, work: () => Partial<Changed>): MapChange {
  const isPart = isStepUnderWay;
  isStepUnderWay = true;
  try {
    return storeTogether(() => {
      const { nodes = [], edges = [] } = work();
      const version = getDatabase()
        .prepare('UPDATE mindmaps SET version = COALESCE(version, 1) + ? WHERE id = ? RETURNING version')
        .pluck()
        .get(!isPart && nodes.length + edges.length > 0 ? 1 : 0, mindmapId);
      const change = { mindmap_id: mindmapId, version: (version as number | undefined) ?? 0, nodes, edges };
      if (!isPart) outlastFolding(change);
      return change;
    });
  } finally {
    isStepUnderWay = isPart;
  }
}

type Fields<Patch> = { [Field in Exclude<keyof Patch, 'id'>]?: unknown };

/** The fields of a patch that are present, as they are stored. Null counts; undefined vanishes on the way from a browser. */
export function storedFields<Patch extends { id: number }>(
  writers: Writers<Patch>,
  patch: Patch,
): Fields<Patch> {
  return Object.fromEntries(
    (Object.entries(writers) as [keyof Patch, (value: unknown) => unknown][])
      .filter(([field]) => patch[field] !== undefined)
      .map(([field, write]) => [field, write(patch[field])]),
  ) as Fields<Patch>;
}

const madeNode = (row: unknown) => made(mapStoredNodeRow(row as NodeRow));
const madeEdge = (row: unknown) => made(mapEdgeRow(row as EdgeRow));
const made = <Row extends { id: number }>(after: Row) => ({ id: after.id, before: null, after });
const deleted = <Row extends { id: number }>(before: Row) => ({ id: before.id, before, after: null });

/** The caller keeps `level` and `sort_order` in step with the tree. */
export function insertNode(input: NodeInput) {
  const row = newNode(input);
  return madeNode(insertion('nodes', row, 'RETURNING *').get(row));
}

/** For the thousands of an import, where nobody needs more than the id. */
export const addNode = (input: NodeInput) => insertRow('nodes', newNode(input));

function newNode(input: NodeInput) {
  const now = nowUnixSeconds();
  return {
    mindmap_id: input.mindmap_id,
    parent_id: input.parent_id ?? null,
    node_type: input.node_type ?? 'branch',
    title: input.title,
    content: input.content ?? '',
    description: asDeck(input.description),
    source_doc: input.source_doc ?? '',
    source_chunk: input.source_chunk ?? '',
    from_question: asFlag(input.from_question),
    style: asJson(input.style ?? {}),
    pos_x: input.pos_x ?? 0,
    pos_y: input.pos_y ?? 0,
    level: input.level ?? 0,
    sort_order: input.sort_order ?? 0,
    collapsed: asFlag(input.collapsed),
    created_at: now,
    updated_at: now,
  } satisfies Record<keyof NodeInput | 'created_at' | 'updated_at', unknown>;
}

/** Null when no node has the id. A card that only moves is not read: its deck weighs more than all the rest. */
export function writeNode(patch: NodePatch): Written<StoredNode> | null {
  const fields = storedFields(NODE_WRITERS, patch);
  const columns = Object.keys(fields);
  const before = getDatabase()
    .prepare(`SELECT ${['id', ...columns].join(', ')} FROM nodes WHERE id = ?`)
    .get(patch.id);
  if (!before) return null;
  updateRow('nodes', patch.id, { ...fields, updated_at: nowUnixSeconds() });
  const written = (row: object): Partial<StoredNode> => {
    const record = mapStoredNodeRow({ created_at: 0, updated_at: 0, ...row } as NodeRow);
    return Object.fromEntries(columns.map((field) => [field, record[field as keyof StoredNode]]));
  };
  return { id: patch.id, before: written(before), after: written(fields) };
}

export function insertEdge(input: EdgeInput) {
  const row = newEdge(input);
  return madeEdge(insertion('edges', row, 'RETURNING *').get(row));
}

export const addEdge = (input: EdgeInput) => insertRow('edges', newEdge(input));

function newEdge({ mindmap_id, source_node_id, target_node_id, edge_type, style = {} }: EdgeInput) {
  const fields = { mindmap_id, source_node_id, target_node_id, edge_type: edge_type ?? 'parent_child' };
  return { ...fields, style: asJson(style), created_at: nowUnixSeconds() };
}

/** Lets a line begin at another node. */
export function writeEdgeSource(id: number, source_node_id: number): Written<MindmapEdge> {
  const before = getDatabase().prepare('SELECT source_node_id FROM edges WHERE id = ?').get(id);
  updateRow('edges', id, { source_node_id });
  return { id, before: before as Partial<MindmapEdge>, after: { source_node_id } };
}

export function removeEdges(ids: readonly number[]): RowChange<MindmapEdge>[] {
  if (ids.length === 0) return [];
  const rows = getDatabase()
    .prepare('DELETE FROM edges WHERE id IN (SELECT value FROM json_each(?)) RETURNING *')
    .all(JSON.stringify(ids));
  return (rows as EdgeRow[]).map((row) => deleted(mapEdgeRow(row)));
}

/** UNION ends at a node met before: edits from two devices can leave a loop of parents. */
const BRANCHES = `WITH RECURSIVE branches(id) AS (
  SELECT value FROM json_each(?) UNION SELECT nodes.id FROM nodes JOIN branches ON nodes.parent_id = branches.id
)`;

export function shiftLevelsBelow(id: number, levels: number): void {
  getDatabase()
    .prepare(`${BRANCHES} UPDATE nodes SET level = level + ? WHERE id IN branches AND id <> ?`)
    .run(JSON.stringify([id]), levels, id);
}

/** Whether a node, also one that is still to come, has its place on the map there: not below itself or what is gone. */
export function canHangUnder(parentId: number, nodeId = 0): boolean {
  const place = getDatabase().prepare(`${BRANCHES} SELECT 1 FROM nodes WHERE id = ? AND id NOT IN branches`);
  return place.get(JSON.stringify([nodeId]), parentId) !== undefined;
}

/** Deletes nodes with everything below them and every edge that touches any of them. */
export function removeBranches(mindmapId: number, ids: readonly number[]): Changed {
  const remove = (table: string, isMeant: string) =>
    getDatabase()
      .prepare(`${BRANCHES} DELETE FROM ${table} WHERE mindmap_id = ? AND (${isMeant}) RETURNING *`)
      .all(JSON.stringify(ids), mindmapId);
  const edges = remove('edges', 'source_node_id IN branches OR target_node_id IN branches') as EdgeRow[];
  const nodes = remove('nodes', 'id IN branches') as NodeRow[];
  return {
    nodes: nodes.map((row) => deleted(mapStoredNodeRow(row))),
    edges: edges.map((row) => deleted(mapEdgeRow(row))),
  };
}

/** Puts deleted records back under their own ids, so that cards, exams and recall scores belong to them again. */
export function restoreNodes(records: readonly StoredNode[]) {
  return restoreRows(
    'nodes',
    records.map((node) => ({
      ...node,
      created_at: isoToUnixSeconds(node.created_at),
      updated_at: isoToUnixSeconds(node.updated_at),
    })),
  ).map(madeNode);
}

export function restoreEdges(records: readonly MindmapEdge[]) {
  return restoreRows(
    'edges',
    records.map((edge) => ({ ...edge, created_at: isoToUnixSeconds(edge.created_at) })),
  ).map(madeEdge);
}

function restoreRows(table: 'nodes' | 'edges', rows: readonly { id: number }[]): unknown[] {
  if (!rows[0]) return [];
  const lastGiven =
    getDatabase().prepare('SELECT seq FROM sqlite_sequence WHERE name = ?').pluck().get(table) ?? 0;
  const insert = insertion(table, rows[0], 'RETURNING *');
  return rows.map((row) => {
    // An id from the future would later collide with a new record.
    if (!(row.id > 0 && row.id <= (lastGiven as number)))
      throw new Error(`Never stored in ${table}: ${row.id}`);
    return insert.get(row);
  });
}
