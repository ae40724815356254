/**
 * The map behind a review. It belongs to no open workspace: the page shows one map after another, and on it the node that
 * is asked about.
 */
import { type Accessor, createSignal } from 'solid-js';
import { createQueue } from '../../shared/queue.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';

export function createReviewMap(scope: WorkspaceScope, engine: Accessor<CanvasEngine | undefined>) {
  const { mindmapState } = scope.mm;
  const [error, setError] = createSignal('');
  const inTurn = createQueue();
  let newest = 0;

  const shownMapId = () => mindmapState.mindmap?.id ?? null;

  async function load(mindmapId: number): Promise<boolean> {
    await scope.load({ id: mindmapId });
    if (shownMapId() === mindmapId) return true;
    const isThere = await desktopAPI.db.getMindmap(mindmapId).catch(() => true);
    setError(isThere ? '加载思维导图失败' : '思维导图不存在或已被删除');
    return false;
  }

  const openCard = (key: string) => engine()?.focusNode(key, 'center-in-viewport');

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
    /**
     * Shows a map, and a node on it. The newest wish wins. Tells whether the node was found; null when something else was
     * wished for meanwhile.
     */
    show(mindmapId: number, nodeId: number | null, bring?: (key: string) => void): Promise<boolean | null> {
      const wish = ++newest;
      setError('');
      return inTurn(async () => {
        if (wish !== newest) return null;
        if (shownMapId() !== mindmapId && !(await load(mindmapId))) return false;
        return wish === newest ? focusNode(nodeId, bring) : null;
      });
    },
    /** Takes in what has changed on the map. */
    reload: () => scope.load(undefined, { preserveUndo: true, keepViewport: true }),
  };
}

export type ReviewMap = ReturnType<typeof createReviewMap>;
