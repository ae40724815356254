/** What edits, undo steps and task results share of one open map. */
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import type { CanvasViewStore, MindmapStore } from '../canvas/stores.ts';
import type { Queue } from '../ui/queue.ts';

/** What an open map asks of the canvas that draws it. */
export type MapCanvas = Pick<CanvasEngine, 'showMap' | 'relayout'>;

export interface OpenMap {
  mm: MindmapStore;
  cv: CanvasViewStore;
  /** Loads, edits, undo steps and task results of one map take turns, so none works on what another is changing. */
  inTurn: Queue;
  /** Lays the map out again; the first selected node keeps its place unless another anchor is given. */
  relayout: MapCanvas['relayout'];
  /** Shows what the database holds now, as soon as the work under way is done. Undo history and view stay. */
  reload(): void;
}
