/** One open map: its scope, and what the title bar and the other pages see of it. */
import type { Accessor } from 'solid-js';
import type { EventMap } from '../../shared/api/events.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import type { MapCanvas } from './openMap.ts';
import { isMapBusy, isSourceMapGenerating } from './runningTasks.ts';
import { createWorkspaceScope } from './scope.ts';

export function createWorkspace(record: Mindmap, activeId: Accessor<number | null>) {
  const mindmapId = record.id;
  const scope = createWorkspaceScope();
  const active = () => activeId() === mindmapId;
  let attached = false;

  /** Brings the map up to date, unless the canvas isn't there yet. */
  async function loadNow(): Promise<void> {
    if (attached) await scope.catchUp(record);
  }

  /** The map has a newer version, or may have one. Hidden maps are read when they are shown. */
  function expire(version?: number): void {
    scope.hear(version);
    if (active()) void loadNow();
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
    expire,
    /** Shows what the host, or another device, has changed. */
    follow({ restructured, version, change, by_model }: EventMap['mindmap:nodes-changed']): void {
      if (restructured) void scope.load(undefined, { preserveUndo: true });
      else if (change) {
        void scope.follow(change);
        if (by_model) void scope.modelSteps.catchUp();
      } else expire(version);
    },

    /** The canvas is there: the map can be shown. */
    attachEngine(engine: MapCanvas): void {
      attached = true;
      scope.attachCanvas(engine);
      void loadNow();
    },
    dispose(): void {
      attached = false;
      scope.attachCanvas(null);
    },
  };
}

export type Workspace = ReturnType<typeof createWorkspace>;
