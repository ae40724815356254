/** One open map: its scope, and what the title bar and the other pages see of it. */
import type { Accessor } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { createQueue } from '../ui/queue.ts';
import type { MapCanvas } from './openMap.ts';
import { isMapBusy, isSourceMapGenerating } from './runningTasks.ts';
import { CONTENT_ONLY, createWorkspaceScope } from './scope.ts';

const hiddenLoads = createQueue();
let frontLoad: Promise<void> | undefined;

export function createWorkspace(record: Mindmap, activeId: Accessor<number | null>) {
  const mindmapId = record.id;
  const scope = createWorkspaceScope();
  const active = () => activeId() === mindmapId;
  let attached = false;
  /** The database may hold more than is shown: before the first load, and when the page has missed something. */
  let behind = true;

  /** Brings the map up to date, unless it is or the canvas isn't there yet. */
  async function loadNow(): Promise<void> {
    if (!attached || !behind) return;
    behind = false;
    const isShown = scope.mm.mindmapState.mindmap !== null;
    const loaded = await (isShown ? scope.load(undefined, CONTENT_ONLY) : scope.load(record));
    if (!loaded) behind = true;
  }

  return {
    mindmapId,
    scope,
    title: () => scope.mm.mindmapState.mindmap?.title ?? record.title,
    active,
    /** Whether an AI task of this map is running. */
    busy: () => isMapBusy(mindmapId),
    sourceMapGenerating: () => isSourceMapGenerating(mindmapId),
    load: scope.load,
    loadNow,
    /** Something may have changed unheard. Hidden maps are read when they are shown. */
    expire(): void {
      behind = true;
      if (active()) void loadNow();
    },

    /** The canvas is there: the map can be shown. Hidden maps wait for the one in front, and for one another. */
    attachEngine(engine: MapCanvas): void {
      attached = true;
      scope.attachCanvas(engine);
      if (active()) frontLoad = loadNow();
      else void hiddenLoads(() => Promise.resolve(frontLoad).then(loadNow));
    },
    dispose(): void {
      attached = false;
      scope.attachCanvas(null);
    },
  };
}

export type Workspace = ReturnType<typeof createWorkspace>;
