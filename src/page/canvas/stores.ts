/**
 * The two stores of an open map: what it holds (`MindmapStore`) and how the canvas shows it (`CanvasViewStore`).
 * Every field is a signal of its own behind a getter. Records and collections are replaced, never changed in place.
 */
import { batch, createSignal, type Signal } from 'solid-js';
import type { LightNode, Mindmap, MindmapEdge } from '../../shared/records/mindmap.ts';
import { childrenInMapOrder, hasChildren, type NodeMap } from '../../shared/tree.ts';
import { callSiteTrace } from './callSiteTrace.ts';

/** Edges by their id as text, in the order of insertion. */
export type EdgeMap = ReadonlyMap<string, MindmapEdge>;

interface MindmapState {
  /** The record of the open map, null until its first load. */
  mindmap: Mindmap | null;
  nodes: NodeMap;
  edges: EdgeMap;
}

export type ReorderPosition = 'before' | 'after';

/** What releasing a dragged card would do: hang it under another one, or put it beside a sibling. */
export type Drop =
  | { action: 'reparent'; targetId: string }
  | { action: 'reorder'; targetId: string; position: ReorderPosition };

/** What the user's hand holds: a card, or the view when there is none. */
interface Drag {
  nodeId: string | null;
  drop: Drop | null;
}

export interface CanvasState {
  /** Screen pixels for one world unit. */
  zoom: number;
  /** Where the world's origin lies on the canvas: screen = world × zoom + pan. */
  panX: number;
  panY: number;
  /** In the order of selection; the first member is the node of every single-node action. */
  selectedNodeIds: ReadonlySet<string>;
  hoverNodeId: string | null;
  drag: Drag | null;
  /** Only the path to the selected node stays open. */
  autoCollapseMode: boolean;
  /** Nodes that the AI has just changed. */
  highlightedNodeIds: ReadonlySet<string>;
  /** What AI has done to the map last, for those who don't see it. */
  news: string;
  /** Nodes taken off the canvas while a recall runs; while it is set the canvas takes no edits. */
  recallHidden: ReadonlySet<string> | null;
  /** The node being recalled, until the learner has read his verdict. */
  recallNodeId: string | null;
  /** What the learner has recalled so far, in order. */
  recallLit: readonly string[];
}

/** One signal for each field behind getters, and a write that reaches observers as a whole. */
function createFields<T extends object>(initial: T): [Readonly<T>, (patch: Partial<T>) => void] {
  const state = {} as T;
  const signals = new Map<string, Signal<unknown>>();
  for (const [name, value] of Object.entries(initial)) {
    const signal = createSignal<unknown>(value);
    signals.set(name, signal);
    Object.defineProperty(state, name, { get: signal[0], enumerable: true });
  }
  const write = (patch: Partial<T>) =>
    batch(() => {
      for (const [name, value] of Object.entries(patch)) signals.get(name)![1](() => value);
    });
  return [state, write];
}

export function createMindmapStore() {
  const [state, write] = createFields<MindmapState>({ mindmap: null, nodes: new Map(), edges: new Map() });

  /** Many nodes in one write; keys that are not in the map are passed over. */
  function updateNodes(patches: ReadonlyMap<string, Partial<LightNode>>): void {
    const nodes = new Map(state.nodes);
    for (const [key, patch] of patches) {
      const node = nodes.get(key);
      if (node) nodes.set(key, { ...node, ...patch });
    }
    write({ nodes });
  }

  return {
    mindmapState: state,
    setMindmap: (mindmap: Mindmap | null) => write({ mindmap }),
    setNodes: (nodes: NodeMap) => write({ nodes }),
    setEdges: (edges: EdgeMap) => write({ edges }),
    addNode: (node: LightNode) => write({ nodes: new Map(state.nodes).set(String(node.id), node) }),
    updateNode: (key: string, patch: Partial<LightNode>) => updateNodes(new Map([[key, patch]])),
    updateNodes,
    removeNode: (key: string) => write({ nodes: without(state.nodes, key) }),
    addEdge: (edge: MindmapEdge) => write({ edges: new Map(state.edges).set(String(edge.id), edge) }),
    removeEdge: (key: string) => write({ edges: without(state.edges, key) }),
    getChildren: (key: string) => childrenInMapOrder(state.nodes, key),
    hasChildren: (key: string) => hasChildren(state.nodes, key),
  };
}

export type MindmapStore = ReturnType<typeof createMindmapStore>;

export function createCanvasViewStore() {
  const [state, write] = createFields<CanvasState>({
    zoom: 1,
    panX: 0,
    panY: 0,
    selectedNodeIds: new Set(),
    hoverNodeId: null,
    drag: null,
    autoCollapseMode: true,
    highlightedNodeIds: new Set(),
    news: '',
    recallHidden: null,
    recallNodeId: null,
    recallLit: [],
  });

  return {
    canvasState: state,
    setZoom(zoom: number) {
      if (Number.isFinite(zoom) && zoom > 0) write({ zoom });
      else console.warn('[导图消失问题调试] 拒绝写入非法 zoom:', zoom, callSiteTrace());
    },
    setPan(panX: number, panY: number) {
      if (Number.isFinite(panX) && Number.isFinite(panY)) write({ panX, panY });
      else console.warn('[导图消失问题调试] 拒绝写入非法 pan:', panX, panY, callSiteTrace());
    },
    selectNode: (key: string) => write({ selectedNodeIds: new Set(state.selectedNodeIds).add(key) }),
    clearSelection: () => write({ selectedNodeIds: new Set() }),
    setHoverNodeId: (hoverNodeId: string | null) => write({ hoverNodeId }),
    setDrag: (drag: Drag | null) => write({ drag }),
    setAutoCollapseMode: (autoCollapseMode: boolean) => write({ autoCollapseMode }),
    setHighlightedNodes: (highlightedNodeIds: ReadonlySet<string>) => write({ highlightedNodeIds }),
    clearHighlightedNodes: () => write({ highlightedNodeIds: new Set() }),
    setNews: (news: string) => write({ news }),
    setRecallView: (
      recallHidden: ReadonlySet<string> | null,
      recallNodeId: string | null,
      recallLit: readonly string[] = [],
    ) => write({ recallHidden, recallNodeId, recallLit }),
    addRecallLit(key: string) {
      if (!state.recallLit.includes(key)) write({ recallLit: [...state.recallLit, key] });
    },
    clearRecall: () => write({ recallHidden: null, recallNodeId: null, recallLit: [] }),
  };
}

export type CanvasViewStore = ReturnType<typeof createCanvasViewStore>;

export function keyed<T extends { id: number }>(records: readonly T[]): Map<string, T> {
  return new Map(records.map((record) => [String(record.id), record]));
}

function without<T>(map: ReadonlyMap<string, T>, key: string): Map<string, T> {
  const copy = new Map(map);
  copy.delete(key);
  return copy;
}
