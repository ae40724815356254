/**
 * The map behind a review. It belongs to no open workspace: the page shows one map after another, and on it the node that
 * is asked about, in the middle of what the panels leave free.
 */
import { batch, createSignal } from 'solid-js';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { createQueue } from '../ui/queue.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';

/** How many pixels of its edge each panel takes from the map. */
interface Insets {
  left: number;
  right: number;
}

/** With less room between the panels the map keeps its middle: it is seen when they are folded. */
const LEAST_ROOM = 240;

export function createReviewMap(scope: WorkspaceScope, insets: () => Insets) {
  const { mm, cv } = scope;
  const [error, setError] = createSignal('');
  const inTurn = createQueue();
  let engine: CanvasEngine | null = null;
  let newest = 0;

  const shownMapId = () => mm.mindmapState.mindmap?.id ?? null;

  async function load(mindmapId: number): Promise<boolean> {
    await scope.load({ id: mindmapId });
    if (shownMapId() === mindmapId) return true;
    const isThere = await desktopAPI.db.getMindmap(mindmapId).catch(() => true);
    setError(isThere ? '加载思维导图失败' : '思维导图不存在或已被删除');
    return false;
  }

  /** Opens a node's card. The nodes move there, not the view, so that nothing jumps. */
  function centerNodeBetweenPanels(key: string): void {
    if (!engine) return;
    const { left, right } = insets();
    const { panX, panY } = cv.canvasState;
    const room = engine.canvas.clientWidth - left - right;
    const shift = room < LEAST_ROOM ? 0 : (left - right) / 2;
    batch(() => {
      cv.setPan(panX - shift, panY);
      engine!.focusNode(key, 'center-in-viewport');
      cv.setPan(panX, panY);
    });
  }

  return {
    error,
    shownMapId,
    centerNodeBetweenPanels,
    attachEngine(ready: CanvasEngine): void {
      engine = ready;
      scope.attachCanvas(ready);
    },
    /**
     * Shows a map, and a node on it if there is one. The newest wish wins. Tells whether the node was found; null when
     * something else was wished for meanwhile.
     */
    show(mindmapId: number, nodeId: number | null): Promise<boolean | null> {
      const wish = ++newest;
      setError('');
      return inTurn(async () => {
        if (wish !== newest) return null;
        if (shownMapId() !== mindmapId && !(await load(mindmapId))) return false;
        if (wish !== newest) return null;
        const key = String(nodeId);
        if (!mm.mindmapState.nodes.has(key)) return false;
        centerNodeBetweenPanels(key);
        return true;
      });
    },
    /** Reads the shown map again. */
    reload: () => scope.load(),
  };
}

export type ReviewMap = ReturnType<typeof createReviewMap>;
