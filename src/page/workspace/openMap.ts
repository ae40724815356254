/** What edits, undo steps and AI results share of one open map. */
import type { Queue } from '../../shared/queue.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import type { CanvasViewStore, MindmapStore } from '../canvas/stores.ts';
import type { LectureCanvas } from '../slides/playback/stage.ts';
import type { Folding } from './changes.ts';
import type { MapDecks } from './decks.ts';
import type { Step } from './history.ts';

/** What an open map asks of the canvas that draws it. */
export type MapCanvas = Pick<CanvasEngine, 'showMap' | 'relayout' | 'focusNode'> & LectureCanvas;

export interface OpenMap {
  mm: MindmapStore;
  cv: CanvasViewStore;
  decks: MapDecks;
  /** Loads and changes of one map take turns, so that the page takes in each change in the order of the host. */
  inTurn: Queue;
  /** Lays the map out again; the first selected node keeps its place unless another anchor is given. */
  relayout: MapCanvas['relayout'];
  /** Selects a card alone, opens it and brings it to the middle of the view. */
  goTo(key: string): void;
  /** Shows a change that the host has made, and gives the step to record for undo. */
  show(change: MapChange, folding?: Folding): Step;
  /** Reads the map again as soon as the work under way is done. Undo history and view stay. */
  reload(): void;
}
