/** For tests: an open map over the host's own channels, laid out by the canvas's own arrangement. */
import { vi } from 'vitest';
import { startTestHost } from '../../bridge/testHost.fixture.ts';
import { addChild } from '../../db/maps/edits.ts';
import { createMindmap, createNode, readMindmap } from '../../db/maps/mindmaps.ts';
import type { LightNode, MindmapEdge } from '../../shared/records/mindmap.ts';
import { createArrangement } from '../canvas/engine/arrangement.ts';
import type { CanvasScope } from '../canvas/scope.ts';
import { setTextMeasurer } from '../canvas/text/width.ts';
import { createLectureCanvas } from '../slides/playback/lectureCanvas.fixture.ts';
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
    ...createLectureCanvas().canvas,
    showMap: (nodes, edges, keepViewport = false) => arrangement.showMap(nodes, edges, keepViewport),
    relayout: vi.fn(arrangement.relayout),
    focusNode: arrangement.focusNode,
  } satisfies MapCanvas;
}

/** A map with A (a1) and B (b1, b2) below its root, and the keys of its nodes by title. */
export function createTestMap() {
  const mindmap = createMindmap({ title: '图' });
  const root = createNode({ mindmap_id: mindmap.id, node_type: 'root', title: '图' }).id;
  const add = (parentId: number, title: string) => addChild(parentId, { title }).nodes[0]!.id;
  const [A, B] = [add(root, 'A'), add(root, 'B')];
  const ids = { 图: root, A, a1: add(A, 'a1'), B, b1: add(B, 'b1'), b2: add(B, 'b2') };
  const keys = Object.fromEntries(Object.entries(ids).map(([title, id]) => [title, String(id)]));
  return { mindmap, keys: keys as Record<keyof typeof ids, string> };
}

/** The map as one side holds it: without places, which are the page's, without folding, which may be, and without times. */
export function content(nodes: Iterable<LightNode>, edges: Iterable<MindmapEdge>) {
  const stored = ({
    pos_x,
    pos_y,
    collapsed,
    updated_at,
    from_question,
    ...node
  }: LightNode & { from_question?: number }) => node;
  const sorted = <T extends { id: number }>(records: Iterable<T>) =>
    [...records].sort((one, other) => one.id - other.id);
  return { nodes: sorted(nodes).map(stored), edges: sorted(edges) };
}

export async function openTestMap() {
  const host = startTestHost();
  const { mindmap, keys } = createTestMap();
  const scope = createWorkspaceScope();
  const canvas = createTestCanvas(scope);
  scope.attachCanvas(canvas);
  await scope.load(mindmap);
  await scope.modelSteps.catchUp();
  canvas.relayout.mockClear();

  const stored = () => readMindmap(mindmap.id)!;
  return {
    host,
    scope,
    canvas,
    mindmap,
    keys,
    node: (key: string) => scope.mm.mindmapState.nodes.get(key),
    /** The node as the database holds it. */
    storedNode: (key: string) => stored().nodes.find((node) => String(node.id) === key),
    pageMap: () => content(scope.mm.mindmapState.nodes.values(), scope.mm.mindmapState.edges.values()),
    hostMap: () => content(stored().nodes, stored().edges),
    /** Until all work that has been asked for is done. */
    settle: () => scope.inTurn(async () => {}),
  };
}

export type TestMap = Awaited<ReturnType<typeof openTestMap>>;
