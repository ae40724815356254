/** What the canvas page offers to those who drive it from outside. */
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import type { WorkspaceScope } from '../../src/page/workspace/scope.ts';
import type { TreeItem } from '../../src/shared/records/mindmap.ts';

/** Milliseconds, and a count of frames. */
export interface Figures {
  /** All cards on a bare canvas, by which the others are judged. */
  bare: number;
  firstPicture: number;
  click: number;
  fold: number;
  unfold: number;
  frame: number;
  framesAtRest: number;
}

interface CanvasBench {
  ws: WorkspaceScope;
  engine: CanvasEngine;
  /** What the canvas asked of the page around it. */
  calls: unknown[][];
  /** Opens a new map with these nodes. */
  open(root: TreeItem): Promise<void>;
  /** Until the host has answered everything and nothing moves any more. */
  rest(): Promise<void>;
  measure(count: number): Promise<Figures>;
}

declare global {
  var canvasBench: CanvasBench;
}
