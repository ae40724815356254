/** The records of maps, nodes and edges, made from their rows: no field is missing, and times are ISO texts. */
import type { StoredNode } from '../../shared/records/mapChange.ts';
import type { Mindmap, MindmapEdge, MindmapNode } from '../../shared/records/mindmap.ts';
import { unixSecondsToIso } from '../time.ts';

export const START_VIEW = JSON.stringify({ zoom: 1, panX: 0, panY: 0 });

type Stored<Row> = {
  [Column in keyof Row]: Column extends 'created_at' | 'updated_at' ? number : Row[Column] | null;
};
export type MindmapRow = Stored<Mindmap> & { id: number; title: string };
export type NodeRow = Stored<StoredNode> & { id: number; mindmap_id: number };
export type EdgeRow = Stored<MindmapEdge> &
  Pick<MindmapEdge, 'id' | 'mindmap_id' | 'source_node_id' | 'target_node_id'>;

export function mapMindmapRow(row: MindmapRow): Mindmap {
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

export function mapStoredNodeRow(row: NodeRow): StoredNode {
  return { ...mapNodeRow(row), from_question: row.from_question ?? 0 };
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
