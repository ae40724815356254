/** Everything the page keeps of one map while it is open. */
import { batch, createSignal } from 'solid-js';
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { createCardUiState } from '../canvas/card/state.ts';
import { createCanvasViewStore, createMindmapStore } from '../canvas/stores.ts';
import { createPlaybackController } from '../slides/playback/controller.ts';
import { createQueue } from '../ui/queue.ts';
import { createAudioPlayer } from '../voice/audioPlayer.ts';
import { showAnswer } from './answers.ts';
import { type Folding, isRearranged, shownFolding, takeIn } from './changes.ts';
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
const CONTENT_ONLY: LoadOptions = { preserveUndo: true, keepViewport: true };

export function createWorkspaceScope() {
  const mm = createMindmapStore();
  const cv = createCanvasViewStore();
  const inTurn = createQueue();
  let canvas: MapCanvas | null = null;
  /** The version of the map that is shown, and the newest that is known of: infinite when there may be any. */
  let shownVersion = -1;
  let newestVersion = 0;

  const map: OpenMap = {
    mm,
    cv,
    inTurn,
    relayout(anchor = [...cv.canvasState.selectedNodeIds][0], mode) {
      canvas?.relayout(anchor, mode);
    },
    show(change, folding = new Map()) {
      const step = { change, folding: shownFolding(mm, change) };
      // A step of another device has gone unheard.
      if (change.version - (isUnchanged(change) ? 0 : 1) > shownVersion) map.reload();
      if (change.version > shownVersion) batch(() => putOnMap(change, folding));
      return step;
    },
    reload() {
      newestVersion = Number.POSITIVE_INFINITY;
      void catchUp();
    },
  };
  const undo = createUndoManager(map);
  const edits = createMapEdits(map, undo);
  const audio = createAudioPlayer();
  const playback = createPlaybackController({ mm, cv, audio });
  const [foreground, showForeground] = createSignal(false);
  playback.parkForBackground();

  function putOnMap(change: MapChange, folding: Folding): void {
    takeIn(mm, change, folding);
    shownVersion = change.version;
    playback.onNodesReloaded();
    const selected = [...cv.canvasState.selectedNodeIds];
    const left = selected.filter((key) => mm.mindmapState.nodes.has(key));
    if (left.length === selected.length) return;
    cv.clearSelection();
    for (const key of left) cv.selectNode(key);
  }

  async function read(mindmapId: number, { preserveUndo, keepViewport }: LoadOptions): Promise<void> {
    newestVersion = 0;
    try {
      const graph = await loadMindmapGraph(mindmapId);
      // A map that was deleted closes by itself.
      if (!graph) return;
      if (!preserveUndo) undo.clearUndoHistory();
      batch(() => {
        mm.setMindmap(graph.mindmap);
        canvas?.showMap(graph.nodes, graph.edges, keepViewport);
      });
      playback.onNodesReloaded();
      shownVersion = graph.mindmap.version;
    } catch (error) {
      console.error('Failed to load mindmap:', error);
      newestVersion = Number.POSITIVE_INFINITY;
    }
  }

  /** Reads the map, unless the page is up to date when this is its turn. */
  function catchUp(mindmap?: Mindmap): Promise<void> {
    return inTurn(async () => {
      const shown = mm.mindmapState.mindmap;
      const id = (shown ?? mindmap)?.id;
      if (id !== undefined && shownVersion < newestVersion) await read(id, shown ? CONTENT_ONLY : {});
    });
  }

  /** Does something with a change when it is its turn, if the map is shown at all. */
  const whenShown = (work: () => void) => inTurn(async () => void (mm.mindmapState.mindmap && work()));

  return {
    mm,
    cv,
    undo,
    edits,
    playback,
    render: createCardUiState(),
    foreground,
    /** Lectures are heard only from the map in front. */
    setForeground(shown: boolean): void {
      showForeground(shown);
      if (shown) playback.resumeFromBackground();
      else playback.parkForBackground();
    },
    inTurn,
    relayout: map.relayout,
    catchUp,
    /** The map has reached a version, or may have changed unheard. */
    hear(version = Number.POSITIVE_INFINITY): void {
      newestVersion = Math.max(newestVersion, version);
    },
    /** Shows a map as the database holds it: the given one, or again the one that is open. */
    load: (mindmap?: Mindmap, options: LoadOptions = {}) =>
      inTurn(async () => {
        const id = (mindmap ?? mm.mindmapState.mindmap)?.id;
        if (id !== undefined) await read(id, options);
      }),
    /** Takes in what another device has changed, and leaves the user where they are. */
    follow: (change: MapChange) =>
      whenShown(() => {
        if (change.version <= shownVersion) return;
        map.show(change, shownFolding(mm, change));
        if (isRearranged(change)) map.relayout();
      }),
    showAnswer: (change: MapChange) => whenShown(() => showAnswer(map, undo, change)),
    /** The canvas that draws the map from now on, or null when it goes. */
    attachCanvas(next: MapCanvas | null): void {
      canvas = next;
      if (next) playback.configure(next);
      else {
        playback.detach();
        audio.dispose();
      }
    },
  };
}

export type WorkspaceScope = ReturnType<typeof createWorkspaceScope>;
