import { ID, oneOf, type TableDefinition } from './definition.ts';

const NODE_COLUMNS = {
  id: ID,
  mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
  parent_id: 'INTEGER REFERENCES nodes(id) ON DELETE CASCADE',
  node_type: `TEXT DEFAULT 'branch' ${oneOf('node_type', ['root', 'branch', 'leaf'])}`,
  title: `TEXT NOT NULL DEFAULT ''`,
  content: `TEXT DEFAULT ''`,
  // The stored deck; rows of earlier versions may hold Markdown.
  description: `TEXT DEFAULT ''`,
  source_doc: `TEXT DEFAULT ''`,
  source_chunk: `TEXT DEFAULT ''`,
  style: `TEXT DEFAULT '{}'`,
  pos_x: 'REAL DEFAULT 0',
  pos_y: 'REAL DEFAULT 0',
  level: 'INTEGER DEFAULT 0',
  sort_order: 'INTEGER DEFAULT 0',
  collapsed: 'INTEGER DEFAULT 0',
  no_cards: 'INTEGER NOT NULL DEFAULT 0',
  from_question: 'INTEGER NOT NULL DEFAULT 0',
  recall_score: 'INTEGER',
  created_at: 'INTEGER NOT NULL',
  updated_at: 'INTEGER NOT NULL',
};

/** What a map shows of closed cards: all but their decks. */
export const CLOSED_CARD_COLUMNS = Object.keys(NODE_COLUMNS).filter((column) => column !== 'description');

export const MAP_TABLES = {
  mindmaps: {
    columns: {
      id: ID,
      title: 'TEXT NOT NULL',
      description: `TEXT DEFAULT ''`,
      visibility: `TEXT DEFAULT 'private' ${oneOf('visibility', ['public', 'private'])}`,
      layout_mode: `TEXT DEFAULT 'hierarchical' ${oneOf('layout_mode', ['hierarchical', 'radial', 'force'])}`,
      view_state: `TEXT DEFAULT '{"zoom":1,"panX":0,"panY":0}'`,
      created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
      version: 'INTEGER DEFAULT 1',
      // 1 = replaced by a recap, in files of earlier versions.
      archived: 'INTEGER NOT NULL DEFAULT 0',
    },
  },
  nodes: {
    columns: NODE_COLUMNS,
    indexes: {
      idx_nodes_mindmap: 'mindmap_id',
      idx_nodes_root: `id WHERE node_type = 'root'`,
    },
    lateIndexes: {
      // Also finds the last place under a card without reading past the decks of its children.
      idx_nodes_parent: 'parent_id, sort_order',
      idx_nodes_no_cards: 'id WHERE no_cards <> 0',
      // A map opens from here alone: in the table the decks lie between these columns.
      idx_nodes_closed: [
        ...new Set(['mindmap_id', 'sort_order', 'id', ...CLOSED_CARD_COLUMNS]),
        `description <> ''`,
      ].join(', '),
    },
  },
  edges: {
    columns: {
      id: ID,
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      source_node_id: 'INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE',
      target_node_id: 'INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE',
      edge_type: `TEXT DEFAULT 'parent_child' ${oneOf('edge_type', ['parent_child', 'cross_link'])}`,
      style: `TEXT DEFAULT '{}'`,
      created_at: 'INTEGER NOT NULL',
    },
    indexes: { idx_edges_mindmap: 'mindmap_id', idx_edges_target: 'target_node_id' },
  },
  // What models have done: the change by which each version of a map was reached.
  model_steps: {
    columns: {
      mindmap_id: 'INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE',
      version: 'INTEGER NOT NULL',
      // The last version in which the map was still as this step had left it, cards folded aside.
      until: 'INTEGER NOT NULL DEFAULT 0',
      change: 'TEXT NOT NULL',
    },
    constraint: 'PRIMARY KEY (mindmap_id, version)',
  },
  // What the slide action "动画演示" made; kept apart from the deck, so that it survives a rewritten one.
  slide_animations: {
    columns: {
      node_id: 'INTEGER NOT NULL REFERENCES nodes(id) ON DELETE CASCADE',
      slide_index: 'INTEGER NOT NULL',
      html: `TEXT NOT NULL DEFAULT ''`,
      reason: `TEXT NOT NULL DEFAULT ''`,
      // Milliseconds, unlike every other table.
      created_at: 'INTEGER NOT NULL',
    },
    constraint: 'PRIMARY KEY (node_id, slide_index)',
  },
} satisfies Record<string, TableDefinition>;
