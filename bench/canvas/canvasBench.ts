/** What the canvas page offers to those who drive it from outside. */
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import type { CanvasScope } from '../../src/page/canvas/scope.ts';
import type { CanvasViewStore, MindmapStore } from '../../src/page/workspace/stores.ts';
import type { MindmapEdge, MindmapNode } from '../../src/shared/records/mindmap.ts';

export interface Figures {
  firstPicture: number;
  click: number;
  frame: number;
  framesAtRest: number;
}

export interface CanvasBench {
  mm: MindmapStore;
  cv: CanvasViewStore;
  ws: CanvasScope;
  engine: CanvasEngine;
  /** What the canvas asked of the page around it. */
  calls: unknown[][];
  show(nodes: MindmapNode[], edges: MindmapEdge[], keepViewport?: boolean): void;
  generateMap(count: number): { nodes: MindmapNode[]; edges: MindmapEdge[] };
  measure(count: number): Promise<Figures>;
}

declare global {
  var canvasBench: CanvasBench;
}
