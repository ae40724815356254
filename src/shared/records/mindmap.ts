import type { PackedRecords } from './packedRecords.ts';

export type MapVisibility = 'public' | 'private';
export type LayoutMode = 'hierarchical' | 'radial' | 'force';
export type NodeType = 'root' | 'branch' | 'leaf';
export type EdgeType = 'parent_child' | 'cross_link';

/** A map's camera: the scale and the offset of the drawing. */
export interface ViewState {
  zoom: number;
  panX: number;
  panY: number;
}

export interface Mindmap {
  id: number;
  title: string;
  description: string;
  visibility: MapVisibility;
  layout_mode: LayoutMode;
  /** JSON text of a `ViewState`. */
  view_state: string;
  created_at: string;
  updated_at: string;
  /** Grows with every change of its nodes and edges. */
  version: number;
  /** 1 = a map that a recap has replaced. */
  archived: number;
}

export interface MindmapNode {
  id: number;
  mindmap_id: number;
  parent_id: number | null;
  node_type: NodeType;
  title: string;
  /** The one-line summary on the card. */
  content: string;
  /** The slide deck as stored JSON text, or empty. */
  description: string;
  source_doc: string;
  source_chunk: string;
  no_cards: number;
  /** 0 to 10, or null when no recall has scored the node. */
  recall_score: number | null;
  /** JSON text. */
  style: string;
  pos_x: number;
  pos_y: number;
  level: number;
  sort_order: number;
  collapsed: number;
  created_at: string;
  updated_at: string;
}

/** A node as an outline of the map shows it. */
export type OutlineNode = Pick<MindmapNode, 'id' | 'parent_id' | 'title'>;

/** A node whose deck may still be to come: null stands for it, and an empty text for none. */
export type LightNode = Omit<MindmapNode, 'description'> & { description: string | null };

export interface MindmapEdge {
  id: number;
  mindmap_id: number;
  source_node_id: number;
  target_node_id: number;
  edge_type: EdgeType;
  /** JSON text with the optional fields `color`, `width`, `dash`. */
  style: string;
  created_at: string;
}

export interface MindmapInput {
  title: string;
  description?: string;
  visibility?: MapVisibility;
  layout_mode?: LayoutMode;
}

export interface MindmapPatch extends Partial<MindmapInput> {
  id: number;
  view_state?: ViewState;
}

export interface NodeInput {
  mindmap_id: number;
  title: string;
  parent_id?: number | null;
  node_type?: NodeType;
  content?: string;
  /** A stored deck or Markdown, which becomes one. */
  description?: string | null;
  source_doc?: string;
  source_chunk?: string;
  from_question?: boolean;
  style?: unknown;
  pos_x?: number;
  pos_y?: number;
  level?: number;
  sort_order?: number;
  collapsed?: boolean | number;
}

export interface NodePatch extends Partial<Omit<NodeInput, 'mindmap_id' | 'from_question'>> {
  id: number;
}

/** What a node may have when it is hung below another; its place follows from its parent. */
export type NewChild = Omit<NodeInput, 'mindmap_id' | 'parent_id' | 'level' | 'sort_order'>;

/** What people and AI write on a card, and whether its branch is folded. */
export interface NodeEdit extends Pick<NodePatch, 'id' | 'title' | 'content' | 'description' | 'collapsed'> {
  /** The texts that a person means to replace. Where others stand by now, nothing is written. */
  over?: Pick<NodePatch, 'title' | 'content' | 'description'>;
}

export interface EdgeInput {
  mindmap_id: number;
  source_node_id: number;
  target_node_id: number;
  edge_type?: EdgeType;
  style?: unknown;
}

/** A node of a generated tree, as a task's result holds it. */
export interface TreeItem {
  title: string;
  content?: string;
  description?: string;
  children?: TreeItem[];
}

/** The slides of a node, which a map opens without. */
export interface StoredDeck {
  id: number;
  description: string;
  /** When the node was written last; empty for just now, since it may be written again within the same second. */
  written_at: string;
}

/** A map with all that is on it. */
export interface MindmapContent {
  mindmap: Mindmap;
  nodes: MindmapNode[];
  edges: MindmapEdge[];
}

/** A map as a page opens it. */
export interface OpenedMindmap {
  mindmap: Mindmap;
  nodes: PackedRecords<LightNode>;
  edges: PackedRecords<MindmapEdge>;
}

/** A whole map to make anew. Its nodes and edges name one another by their places in `nodes`, parents first. */
export interface MindmapCopy {
  mindmap: MindmapInput;
  nodes: (Omit<NodeInput, 'mindmap_id' | 'parent_id'> & { parent: number | null })[];
  edges: { source: number; target: number; edge_type?: EdgeType }[];
}

/** A part of such a map. Without `mindmap` it goes on with the latest one, and so do the places of its nodes. */
export type MindmapPart = Omit<MindmapCopy, 'mindmap'> & Partial<Pick<MindmapCopy, 'mindmap'>>;
