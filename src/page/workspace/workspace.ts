/** One open map: its scope, and what the title bar and the other pages see of it. */
import type { Accessor } from 'solid-js';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import type { MapCanvas } from './openMap.ts';
import { createQueue } from './queue.ts';
import { isMapBusy, isSourceMapGenerating } from './runningTasks.ts';
import { createWorkspaceScope } from './scope.ts';

const hiddenLoads = createQueue();
let frontLoad: Promise<void> | undefined;

export function createWorkspace(record: Mindmap, activeId: Accessor<number | null>) {
  const mindmapId = record.id;
  const scope = createWorkspaceScope();
  const active = () => activeId() === mindmapId;
  let attached = false;
  let firstLoad: Promise<void> | undefined;

  /** The first load, unless it has begun or the canvas isn't there yet. */
  function loadNow(): Promise<void> | undefined {
    if (attached) firstLoad ??= scope.load(record);
    return firstLoad;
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
