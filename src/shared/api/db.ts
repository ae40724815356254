import type {
  EdgeInput,
  Mindmap,
  MindmapEdge,
  MindmapInput,
  MindmapNode,
  MindmapPatch,
  NodeInput,
  NodePatch,
} from '../records/mindmap.ts';

export interface DbChannels {
  'db:listMindmaps': () => Mindmap[];
  'db:getMindmap': (id: number) => Mindmap | null;
  'db:createMindmap': (input: MindmapInput) => Mindmap;
  'db:updateMindmap': (patch: MindmapPatch) => Mindmap | null;
  'db:deleteMindmap': (id: number) => void;
  'db:getNodes': (mindmapId: number) => MindmapNode[];
  'db:createNode': (input: NodeInput) => MindmapNode;
  'db:updateNode': (patch: NodePatch) => MindmapNode;
  'db:deleteNode': (id: number) => void;
  'db:getEdges': (mindmapId: number) => MindmapEdge[];
  'db:createEdge': (input: EdgeInput) => MindmapEdge;
  'db:deleteEdge': (id: number) => void;
}

export const db = {
  listMindmaps: 'db:listMindmaps',
  getMindmap: 'db:getMindmap',
  createMindmap: 'db:createMindmap',
  updateMindmap: 'db:updateMindmap',
  deleteMindmap: 'db:deleteMindmap',
  getNodes: 'db:getNodes',
  createNode: 'db:createNode',
  updateNode: 'db:updateNode',
  deleteNode: 'db:deleteNode',
  getEdges: 'db:getEdges',
  createEdge: 'db:createEdge',
  deleteEdge: 'db:deleteEdge',
} as const;
