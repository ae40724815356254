import type {
  EdgeInput,
  InsertedTree,
  Mindmap,
  MindmapCopy,
  MindmapEdge,
  MindmapInput,
  MindmapNode,
  MindmapPatch,
  NodeInput,
  NodePatch,
  NodesAndEdges,
  NodeTreeInput,
} from '../records/mindmap.ts';

export interface DbChannels {
  'db:listMindmaps': () => Mindmap[];
  'db:getMindmap': (id: number) => Mindmap | null;
  'db:createMindmap': (input: MindmapInput) => Mindmap;
  /** All of it or nothing. */
  'db:importMindmap': (copy: MindmapCopy) => Mindmap;
  'db:updateMindmap': (patch: MindmapPatch) => Mindmap | null;
  'db:deleteMindmap': (id: number) => void;
  'db:getNodes': (mindmapId: number) => MindmapNode[];
  'db:createNode': (input: NodeInput) => MindmapNode;
  'db:updateNode': (patch: NodePatch) => MindmapNode;
  /** Answers what went: the node, all below it and every edge that touched them. */
  'db:deleteNode': (id: number) => NodesAndEdges;
  'db:getEdges': (mindmapId: number) => MindmapEdge[];
  'db:createEdge': (input: EdgeInput) => MindmapEdge;
  'db:deleteEdge': (id: number) => void;
  /** Inserts a task's result, once: every later call for the same task answers the same records. */
  'db:insertNodeTree': (input: NodeTreeInput) => InsertedTree;
  /** Writes the texts of a task's result, once: every later call for the same task answers the node as it is by now. */
  'db:writeTaskTexts': (patch: NodePatch & { task_id: number }) => MindmapNode;
  /** Brings deleted nodes and edges back under their own ids. */
  'db:restoreNodes': (deleted: NodesAndEdges) => NodesAndEdges;
}
