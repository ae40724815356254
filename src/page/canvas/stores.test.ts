import { createEffect, createRoot } from 'solid-js';
import { afterEach, expect, it, vi } from 'vitest';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import { createCanvasViewStore, createMindmapStore } from './stores.ts';

afterEach(() => vi.restoreAllMocks());

const node = (id: number, parent_id: number | null = null) =>
  ({ id, parent_id, title: `${id}` }) as MindmapNode;

it('tells its readers of every change once, and never changes a collection in place', () => {
  const { mindmapState, ...mm } = createMindmapStore();
  const seen: string[] = [];
  createRoot(() =>
    createEffect(() => seen.push([...mindmapState.nodes.values()].map((each) => each.title).join())),
  );
  mm.addNode(node(1));
  const before = mindmapState.nodes;
  mm.addNode(node(2, 1));
  mm.addNode({ ...node(1), title: 'new' });
  mm.updateNode('2', { title: 'child' });
  mm.updateNode('9', { title: 'nobody' });
  mm.removeNode('1');
  expect(seen).toEqual(['', '1', '1,2', 'new,2', 'new,child', 'new,child', 'child']);
  expect(before.size).toBe(1);
});

it('knows the children of a node of any type', () => {
  const mm = createMindmapStore();
  mm.setNodes(new Map([node(1), node(3, 1), node(2, 1)].map((each) => [String(each.id), each])));
  expect(mm.getChildren('1').map((child) => child.id)).toEqual([3, 2]);
  expect([mm.hasChildren('1'), mm.hasChildren('2')]).toEqual([true, false]);
});

it('refuses a view that nothing could be drawn in', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { canvasState, setZoom, setPan } = createCanvasViewStore();
  for (const zoom of [0, -1, Number.NaN, Number.POSITIVE_INFINITY]) setZoom(zoom);
  setPan(10, Number.NaN);
  expect([canvasState.zoom, canvasState.panX, canvasState.panY]).toEqual([1, 0, 0]);
  expect(warn).toHaveBeenCalledTimes(5);
  expect(warn.mock.calls[0]).toEqual([
    '[导图消失问题调试] 拒绝写入非法 zoom:',
    0,
    expect.stringContaining('stores.test'),
  ]);
  setZoom(0.0001);
  expect(canvasState.zoom).toBe(0.0001);
});

it('keeps the order of selection', () => {
  const { canvasState, ...cv } = createCanvasViewStore();
  for (const key of ['7', '5', '7']) cv.selectNode(key);
  expect([...canvasState.selectedNodeIds]).toEqual(['7', '5']);
});

it('lights a recalled point once', () => {
  const { canvasState, ...cv } = createCanvasViewStore();
  cv.setRecallView(new Set(['2']), '1');
  cv.addRecallLit('c2');
  cv.addRecallLit('c2');
  expect(canvasState.recallLit).toEqual(['c2']);
  cv.clearRecall();
  expect([canvasState.recallHidden, canvasState.recallNodeId, canvasState.recallLit]).toEqual([
    null,
    null,
    [],
  ]);
});
