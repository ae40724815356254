/** For tests: a canvas that notes what a lecture asks of it, and shows every card at once. */
import type { LectureCanvas } from './stage.ts';

export function createLectureCanvas() {
  const calls: unknown[][] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args]);
  const pages = new Map<string, number>();
  let presented: string | null = null;
  let expandedNodeId: string | null = null;

  const canvas: LectureCanvas = {
    get expandedNodeId() {
      return expandedNodeId;
    },
    focusNode(id) {
      expandedNodeId = id;
      calls.push(['focusNode', id]);
    },
    setFitNode(id) {
      presented = id;
      calls.push(['setFitNode', id]);
    },
    setExpandedNodePage(id, page) {
      pages.set(id, page);
      calls.push(['setExpandedNodePage', id, page]);
    },
    isPresentedNode: (id) => id === presented,
    renderedPageIndex: (id) => pages.get(id) ?? 0,
    nodeWorldRect: () => ({ x: 0, y: 0, w: 100, h: 50 }),
    playbackOverview: note('playbackOverview'),
    refocusPresentation: note('refocusPresentation'),
    setBottomReserve: note('setBottomReserve'),
    setDiagramReveal: note('setDiagramReveal'),
    setChartReveal: note('setChartReveal'),
    clearDiagramReveal: note('clearDiagramReveal'),
    clearChartReveal: note('clearChartReveal'),
  };
  return { canvas, calls };
}
