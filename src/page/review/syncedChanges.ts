/** What a review has changed on the maps, to be looked through node by node. */
import { batch, createEffect, createSignal, on, onCleanup } from 'solid-js';
import type { SyncChange, SyncResult } from '../../shared/records/reviewQuestion.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import type { ReviewMap } from './reviewMap.ts';

/** The window event "mindmap-synced" tells of the changes of one map. */
export type MindmapSynced = Pick<SyncResult, 'mindmap_id' | 'mindmap_title' | 'changes'>;

export function createSyncedChanges(scope: WorkspaceScope, map: ReviewMap) {
  const { cv, mm } = scope;
  const [byMap, setByMap] = createSignal<ReadonlyMap<number, readonly SyncChange[]>>(new Map());
  const [index, setIndex] = createSignal(0);

  /** New nodes go when the changes are taken back. */
  const changes = () =>
    byMap()
      .get(map.shownMapId() ?? 0)
      ?.filter(({ node_id }) => mm.mindmapState.nodes.has(String(node_id))) ?? [];

  function record(mindmapId: number, list: readonly SyncChange[]): void {
    setByMap((before) => new Map(before).set(mindmapId, list));
  }

  /** The last one is followed by the first one again. */
  function focus(next: number): void {
    const list = changes();
    if (list.length === 0) return;
    batch(() => {
      setIndex((next + list.length) % list.length);
      cv.setHighlightedNodes(new Set(list.map(({ node_id }) => String(node_id))));
      map.focusNode(list[index()]!.node_id);
    });
  }

  async function take(event: Event): Promise<void> {
    const { mindmap_id, changes } = (event as CustomEvent<MindmapSynced>).detail;
    if (changes.length === 0) return;
    record(mindmap_id, changes);
    if (map.shownMapId() !== mindmap_id) return;
    await map.reload();
    focus(0);
  }
  window.addEventListener('mindmap-synced', take);
  onCleanup(() => window.removeEventListener('mindmap-synced', take));
  createEffect(on(map.shownMapId, cv.clearHighlightedNodes, { defer: true }));

  return {
    changes,
    index: () => Math.min(index(), changes().length - 1),
    focus,
    close(): void {
      const mindmapId = map.shownMapId();
      if (mindmapId !== null) record(mindmapId, []);
      cv.clearHighlightedNodes();
    },
  };
}

export type SyncedChanges = ReturnType<typeof createSyncedChanges>;
