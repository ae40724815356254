/** For tests: an open map over a host in memory, laid out by the canvas's own arrangement. */
import { vi } from 'vitest';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { createArrangement } from '../canvas/engine/arrangement.ts';
import type { CanvasScope } from '../canvas/scope.ts';
import { setTextMeasurer } from '../canvas/text/width.ts';
import { createMemoryHost } from './memoryHost.fixture.ts';
import type { MapCanvas } from './openMap.ts';
import { createWorkspaceScope } from './scope.ts';

export function createTestCanvas(scope: CanvasScope) {
  // Tells of every layout that finds its anchor gone.
  vi.spyOn(console, 'info').mockImplementation(() => {});
  setTextMeasurer((text) => text.length * 10);
  const arrangement = createArrangement(scope, {
    view: () => scope.cv.canvasState,
    size: () => ({ w: 1000, h: 600 }),
    hidden: () => false,
    requestFrame() {},
    cardChanged() {},
  });
  return {
    showMap: (nodes, edges, keepViewport = false) => arrangement.showMap(nodes, edges, keepViewport),
    relayout: vi.fn(arrangement.relayout),
  } satisfies MapCanvas;
}

/**
 * Root with A (a1) and B (b1, b2), loaded. `compare` gives the map as the page and as the host hold it: without places,
 * which are the page's, and without folding, which may be.
 */
export async function openTestMap() {
  const host = createMemoryHost();
  globalThis.desktopAPI = host.api;
  const mindmap = host.createMindmap('图');
  const root = host.addRoot(mindmap);
  const a = host.addNode(root, 'A', { sort_order: 0 });
  const a1 = host.addNode(a, 'a1');
  const b = host.addNode(root, 'B', { sort_order: 1 });
  const b1 = host.addNode(b, 'b1', { sort_order: 0 });
  const b2 = host.addNode(b, 'b2', { sort_order: 1 });

  const scope = createWorkspaceScope();
  const canvas = createTestCanvas(scope);
  scope.attachCanvas(canvas);
  await scope.load(mindmap);
  canvas.relayout.mockClear();

  const stored = ({ pos_x, pos_y, collapsed, ...node }: MindmapNode) => node;
  const sorted = <T extends { id: number }>(records: Iterable<T>) =>
    [...records].sort((one, other) => one.id - other.id);
  return {
    host,
    scope,
    canvas,
    mindmap,
    /** The keys of the nodes by title. */
    keys: Object.fromEntries([root, a, a1, b, b1, b2].map((node) => [node.title, String(node.id)])) as Record<
      '图' | 'A' | 'a1' | 'B' | 'b1' | 'b2',
      string
    >,
    node: (key: string) => scope.mm.mindmapState.nodes.get(key),
    pageMap: () => ({
      nodes: sorted(scope.mm.mindmapState.nodes.values()).map(stored),
      edges: sorted(scope.mm.mindmapState.edges.values()),
    }),
    hostMap: () => ({ nodes: sorted(host.nodes.values()).map(stored), edges: sorted(host.edges.values()) }),
    /** Until all work that has been asked for is done. */
    settle: () => scope.inTurn(async () => {}),
  };
}

export type TestMap = Awaited<ReturnType<typeof openTestMap>>;
