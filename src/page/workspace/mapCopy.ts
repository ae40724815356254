/** The page's copy of a map: read as a whole, then brought up to date change by change. Its version tells how far it is. */
import { batch } from 'solid-js';
import { isUnchanged, type MapChange } from '../../shared/records/mapChange.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { type Folding, isRearranged, shownFolding, takeIn } from './changes.ts';
import { loadMindmapGraph, type MindmapGraph } from './graph.ts';
import type { Step } from './history.ts';
import type { OpenMap } from './openMap.ts';

interface LoadOptions {
  preserveUndo?: boolean;
  /** Leaves the user where they are, with the branches folded as they were. */
  keepViewport?: boolean;
}

/** For a map whose content may have changed, but not its shape: whoever works on it goes on as before. */
const CONTENT_ONLY: LoadOptions = { preserveUndo: true, keepViewport: true };

interface Listener {
  /** The whole map has been read. */
  onRead(graph: MindmapGraph, options: LoadOptions): void;
  /** The stores have taken in a change. */
  onChanged(): void;
}

export function createMapCopy(
  { mm, cv, inTurn, relayout, decks }: Pick<OpenMap, 'mm' | 'cv' | 'inTurn' | 'relayout' | 'decks'>,
  { onRead, onChanged }: Listener,
) {
  let shownVersion = -1;
  /** The newest version that the page has heard of: infinite when there may be any. */
  let newestVersion = 0;

  async function read(mindmapId: number, options: LoadOptions): Promise<void> {
    newestVersion = 0;
    try {
      const graph = await loadMindmapGraph(mindmapId);
      // A map that was deleted closes by itself.
      if (!graph) return;
      onRead({ ...graph, nodes: await decks.carryOver(graph.nodes) }, options);
      shownVersion = graph.mindmap.version;
    } catch (error) {
      console.error('Failed to load mindmap:', error);
      hear();
    }
  }

  /** The map has reached a version, or may have changed unheard. */
  function hear(version = Number.POSITIVE_INFINITY): void {
    newestVersion = Math.max(newestVersion, version);
  }

  /** Reads the map, unless the page is up to date when this is its turn. */
  function catchUp(mindmap?: Mindmap): Promise<void> {
    return inTurn(async () => {
      const shown = mm.mindmapState.mindmap;
      const id = (shown ?? mindmap)?.id;
      if (id !== undefined && shownVersion < newestVersion) await read(id, shown ? CONTENT_ONLY : {});
    });
  }

  function reload(): void {
    hear();
    void catchUp();
  }

  function show(change: MapChange, folding: Folding = new Map()): Step {
    const step = { change, folding: shownFolding(mm, change) };
    // A step of another device has gone unheard.
    if (change.version - (isUnchanged(change) ? 0 : 1) > shownVersion) reload();
    if (change.version > shownVersion) {
      shownVersion = change.version;
      batch(() => {
        takeIn(mm, change, folding);
        unselectDeleted();
      });
      onChanged();
    }
    return step;
  }

  function unselectDeleted(): void {
    const selected = [...cv.canvasState.selectedNodeIds];
    const left = selected.filter((key) => mm.mindmapState.nodes.has(key));
    if (left.length === selected.length) return;
    cv.clearSelection();
    for (const key of left) cv.selectNode(key);
  }

  return {
    show,
    reload,
    hear,
    catchUp,
    version: () => shownVersion,
    /** Shows a map as the database holds it: the given one, or again the one that is open. */
    load: (mindmap?: Pick<Mindmap, 'id'>, options: LoadOptions = {}) =>
      inTurn(async () => {
        const id = (mindmap ?? mm.mindmapState.mindmap)?.id;
        if (id !== undefined) await read(id, options);
      }),
    /** Takes in what another device has changed, and leaves the user where they are. */
    follow: (change: MapChange) =>
      inTurn(async () => {
        // A map that was not read yet will have it.
        if (!mm.mindmapState.mindmap || change.version <= shownVersion) return;
        show(change, shownFolding(mm, change));
        if (isRearranged(change)) relayout();
      }),
  };
}
