/** Everything the page keeps of one map while it is open. */
import { batch, createSignal } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { createCardUiState } from '../canvas/card/state.ts';
import { createCanvasViewStore, createMindmapStore } from '../canvas/stores.ts';
import { createQueue } from '../ui/queue.ts';
import { createMapEdits } from './edits.ts';
import { loadMindmapGraph } from './graph.ts';
import type { MapCanvas, OpenMap } from './openMap.ts';
import { createUndoManager } from './undo.ts';

interface LoadOptions {
  preserveUndo?: boolean;
  /** Leaves the user where they are, with the branches folded as they were. */
  keepViewport?: boolean;
}

/** For a map whose content may have changed, but not its shape: whoever works on it goes on as before. */
export const CONTENT_ONLY: LoadOptions = { preserveUndo: true, keepViewport: true };

export function createWorkspaceScope() {
  const mm = createMindmapStore();
  const cv = createCanvasViewStore();
  const inTurn = createQueue();
  let canvas: MapCanvas | null = null;

  const map: OpenMap = {
    mm,
    cv,
    inTurn,
    relayout(anchor = [...cv.canvasState.selectedNodeIds][0], mode) {
      canvas?.relayout(anchor, mode);
    },
    reload: () => void load(undefined, CONTENT_ONLY),
  };
  const undo = createUndoManager(map);
  const edits = createMapEdits(map, undo);
  const [foreground, setForeground] = createSignal(false);

  /** Shows a map as the database holds it: the given one, or again the one that is open. False when that has failed. */
  function load(record?: Mindmap, { preserveUndo, keepViewport }: LoadOptions = {}): Promise<boolean> {
    return inTurn(async () => {
      const mindmap = record ?? mm.mindmapState.mindmap;
      if (!mindmap) return true;
      try {
        const { nodes, edges } = await loadMindmapGraph(mindmap.id);
        if (!preserveUndo) undo.clearUndoHistory();
        batch(() => {
          mm.setMindmap(mindmap);
          canvas?.showMap(nodes, edges, keepViewport);
        });
        return true;
      } catch (error) {
        console.error('Failed to load mindmap:', error);
        return false;
      }
    });
  }

  return {
    mm,
    cv,
    undo,
    edits,
    render: createCardUiState(),
    foreground,
    setForeground,
    inTurn,
    relayout: map.relayout,
    load,
    /** The canvas that draws the map from now on, or null when it goes. */
    attachCanvas(next: MapCanvas | null): void {
      canvas = next;
    },
  };
}

export type WorkspaceScope = ReturnType<typeof createWorkspaceScope>;
