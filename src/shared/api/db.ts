import type { MapChange } from '../records/mapChange.ts';
import type {
  EdgeInput,
  Mindmap,
  MindmapContent,
  MindmapCopy,
  MindmapEdge,
  MindmapInput,
  MindmapNode,
  MindmapPart,
  MindmapPatch,
  NewChild,
  NodeEdit,
  NodeInput,
  NodePatch,
  OpenedMindmap,
  StoredDeck,
} from '../records/mindmap.ts';

export interface DbChannels {
  'db:listMindmaps': () => Mindmap[];
  'db:getMindmap': (id: number) => Mindmap | null;
  /** The map with all that is on it, as it is at one moment. */
  'db:readMindmap': (id: number) => MindmapContent | null;
  /** The same without the decks, which weigh more than all the rest and which closed cards don't show. */
  'db:openMindmap': (id: number) => OpenedMindmap | null;
  /** Nodes that are gone are left out. */
  'db:getDecks': (nodeIds: number[]) => StoredDeck[];
  'db:createMindmap': (input: MindmapInput) => Mindmap;
  /** All of them or none. */
  'db:importMindmaps': (copies: MindmapCopy[]) => Mindmap[];
  /** The same for more than one call can carry. Answers the id of the import, which the first part doesn't have yet. */
  'db:importPart': (importId: string | null, part: MindmapPart) => string;
  'db:finishImport': (importId: string) => Mindmap[];
  'db:updateMindmap': (patch: MindmapPatch) => Mindmap | null;
  'db:deleteMindmap': (id: number) => void;

  // Each changes a map in one step, whole or not at all, and answers what it has changed.
  'db:addChild': (parentId: number, child: NewChild) => MapChange;
  'db:editNode': (edit: NodeEdit) => MapChange;
  /** Hangs a node with all below it under another one, last among its children. */
  'db:moveBranch': (id: number, parentId: number) => MapChange;
  'db:reorder': (id: number, siblingId: number, position: 'before' | 'after') => MapChange;
  'db:deleteBranches': (mindmapId: number, ids: number[]) => MapChange;
  /** Undoes a step. Taking back the answer makes the step again. */
  'db:takeBack': (change: MapChange) => MapChange;
  /**
   * What models have done to a map since one of its versions, for pages to take it back. Without a version, the steps
   * after which nothing else has changed the map.
   */
  'db:modelSteps': (mindmapId: number, since?: number | null) => MapChange[];

  // Single records, for clients that build maps by themselves.
  'db:getNodes': (mindmapId: number) => MindmapNode[];
  'db:createNode': (input: NodeInput) => MindmapNode;
  'db:updateNode': (patch: NodePatch) => MindmapNode;
  /** With all that hangs below it. */
  'db:deleteNode': (id: number) => void;
  'db:getEdges': (mindmapId: number) => MindmapEdge[];
  'db:createEdge': (input: EdgeInput) => MindmapEdge;
  'db:deleteEdge': (id: number) => void;
}
