/** Where a lecture is seen: the camera goes to the card of each step, which turns its pages and lights what is said. */
import type { CanvasEngine } from '../../canvas/engine/CanvasEngine.ts';
import { type Rect, toScreenPoint } from '../../canvas/geometry.ts';
import type { CanvasViewStore } from '../../canvas/stores.ts';

/** What a lecture asks of the canvas. */
export type LectureCanvas = Pick<
  CanvasEngine,
  | 'clearChartReveal'
  | 'clearDiagramReveal'
  | 'expandedNodeId'
  | 'focusNode'
  | 'isPresentedNode'
  | 'nodeWorldRect'
  | 'playbackOverview'
  | 'refocusPresentation'
  | 'renderedPageIndex'
  | 'setBottomReserve'
  | 'setChartReveal'
  | 'setDiagramReveal'
  | 'setExpandedNodePage'
  | 'setFitNode'
>;

export function createStage(cv: CanvasViewStore) {
  let canvas: LectureCanvas | null = null;
  let focusedId: string | null = null;

  function focus(id: string): void {
    canvas?.focusNode(id, 'center-in-viewport');
    canvas?.setFitNode(id);
  }

  return {
    configure(next: LectureCanvas | null): void {
      canvas = next;
    },
    hasCanvas: () => canvas !== null,
    hasFocus: () => focusedId !== null,

    /** Another lecture begins, from wherever the camera is. */
    forgetFocus(): void {
      focusedId = null;
    },

    showWholeMap: () => canvas?.playbackOverview(),

    /** Goes to a card; false when it is there already. */
    goTo(nodeId: number): boolean {
      const id = String(nodeId);
      if (!canvas || (id === focusedId && canvas.expandedNodeId === id)) return false;
      focusedId = id;
      cv.setHighlightedNodes(new Set([id]));
      focus(id);
      return true;
    },

    turnTo: (nodeId: number, slideIndex: number) => canvas?.setExpandedNodePage(String(nodeId), slideIndex),

    /** Lights the phrases of a step and lets the chart grow, unless the user reads another page of the card. */
    reveal(nodeId: number, slideIndex: number, cue: number, chartLabels: number): void {
      const id = String(nodeId);
      if (canvas?.renderedPageIndex(id) !== slideIndex) return;
      canvas.setDiagramReveal(id, cue);
      canvas.setChartReveal(id, chartLabels);
    },

    /** Brings the camera back to what is being said, after the user has looked elsewhere. */
    refocus(nodeId: number | null, slideIndex: number): void {
      const id = nodeId === null ? focusedId : String(nodeId);
      if (!canvas || id === null) return;
      const wasPresented = canvas.isPresentedNode(id);
      focusedId = id;
      focus(id);
      if (nodeId !== null) canvas.setExpandedNodePage(id, slideIndex);
      if (wasPresented) canvas.refocusPresentation();
    },

    /** The lecture is over: the camera goes back to where the user was, and what was presented stays marked. */
    leave(nodeIds: readonly number[], immediate = false): void {
      if (focusedId !== null) canvas?.setFitNode(null, immediate);
      focusedId = null;
      canvas?.clearDiagramReveal();
      canvas?.clearChartReveal();
      if (nodeIds.length > 0) cv.setHighlightedNodes(new Set(nodeIds.map(String)));
    },

    /** The card as it lies on the canvas, in pixels. */
    cardRect(nodeId: number): Rect | null {
      // Read first, so that whoever watches the place hears of every move of the camera.
      const { zoom, panX, panY } = cv.canvasState;
      const card = canvas?.nodeWorldRect(String(nodeId));
      if (!card) return null;
      const corner = toScreenPoint(card.x, card.y, { zoom, panX, panY });
      return { ...corner, w: card.w * zoom, h: card.h * zoom };
    },

    setBottomReserve: (px: number) => canvas?.setBottomReserve(px),
  };
}
