import type { MindmapNode } from '../../shared/records/mindmap.ts';

let lastId = 0;

/** For tests: a node with nothing but what the test gives it. */
export function testNode(fields: Partial<MindmapNode>): MindmapNode {
  lastId++;
  return {
    id: lastId,
    mindmap_id: 1,
    parent_id: null,
    node_type: 'branch',
    title: '',
    content: '',
    description: '',
    source_doc: '',
    source_chunk: '',
    no_cards: 0,
    recall_score: null,
    style: '{}',
    pos_x: 0,
    pos_y: 0,
    level: 0,
    sort_order: 0,
    collapsed: 0,
    created_at: '',
    updated_at: '',
    ...fields,
  };
}
