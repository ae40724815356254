/**
 * The map behind a review. It belongs to no open workspace: the page shows one map after another, and on it the node that
 * is asked about.
 */
import { type Accessor, createSignal, onCleanup } from 'solid-js';
import { createQueue } from '../../shared/queue.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { useRecall } from '../talks/recall/recall.ts';
import { latest } from '../ui/latest.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';

export function createReviewMap(scope: WorkspaceScope, engine: Accessor<CanvasEngine | undefined>) {
  const { mindmapState } = scope.mm;
  const recall = useRecall(scope);
  const [error, setError] = createSignal('');
  const inTurn = createQueue();
  const wishes = latest();

  const shownMapId = () => mindmapState.mindmap?.id ?? null;

  onCleanup(
    desktopAPI.onMindmapNodesChanged(({ mindmap_id, change }) => {
      if (mindmap_id === shownMapId()) void (change ? scope.follow(change) : reload());
    }),
  );

  async function load(mindmapId: number): Promise<boolean> {
    await scope.load({ id: mindmapId });
    if (shownMapId() === mindmapId) return true;
    const isThere = await desktopAPI.db.getMindmap(mindmapId).catch(() => true);
    setError(isThere ? '加载思维导图失败' : '思维导图不存在或已被删除');
    return false;
  }

  /** Takes in what has changed on the map. */
  const reload = () => scope.load(undefined, { preserveUndo: true, keepViewport: true });

  function openCard(key: string): void {
    // What is recalled stays covered, and hides everything below it.
    recall.exit();
    engine()?.focusNode(key, 'center-in-viewport');
  }

  /** Brings a node to the middle of the view, with its card open; false when it is not on the map. */
  function focusNode(nodeId: number | null, bring: (key: string) => void = openCard): boolean {
    const key = String(nodeId);
    if (!mindmapState.nodes.has(key)) return false;
    bring(key);
    return true;
  }

  return {
    error,
    shownMapId,
    focusNode,
    openCard,
    /** Shows the node in its place, without what it says. */
    coverCard(key: string): void {
      recall.exit();
      recall.show(key, false);
    },
    /** Leaves nothing open of what was asked about before. */
    closeCard(): void {
      recall.exit();
      scope.cv.clearSelection();
      engine()?.startLayoutAnimation(null);
      engine()?.centerRoot();
    },
    /**
     * Shows a map, and a node on it. The newest wish wins. Tells whether the node was found; null when something else was
     * wished for meanwhile.
     */
    show(mindmapId: number, nodeId: number | null, bring?: (key: string) => void): Promise<boolean | null> {
      const isNewest = wishes.begin();
      setError('');
      return inTurn(async () => {
        if (!isNewest()) return null;
        if (shownMapId() !== mindmapId && !(await load(mindmapId))) return false;
        return isNewest() ? focusNode(nodeId, bring) : null;
      });
    },
    reload,
  };
}

export type ReviewMap = ReturnType<typeof createReviewMap>;
