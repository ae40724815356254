import { createEffect, createRoot, on } from 'solid-js';
import { beforeEach, expect, it, vi } from 'vitest';
import { serializeDeck } from '../../../shared/deck.ts';
import { createCardUiState } from '../card/state.ts';
import { fetchSlideLayouter } from '../markdown/slideLayouter.ts';
import { testNode } from '../node.fixture.ts';
import type { CanvasScope } from '../scope.ts';
import { createCanvasViewStore, createMindmapStore } from '../stores.ts';
import { setTextMeasurer } from '../text/width.ts';
import { createArrangement } from './arrangement.ts';

await fetchSlideLayouter();

const DECK = serializeDeck([{ title: '标题', body: '正文\n\n'.repeat(20), narration: '', steps: [] }]);

beforeEach(() => {
  setTextMeasurer((text) => text.length * 12);
  vi.spyOn(console, 'info').mockImplementation(() => {});
});

/** A map from "node: parent" lines, numbered from 1, with a screen that shows the world as it is. */
function arrange(...parents: (number | null)[]) {
  const mm = createMindmapStore();
  const cv = createCanvasViewStore();
  const scope = { mm, cv, render: createCardUiState() } as CanvasScope;
  const arrangement = createArrangement(scope, {
    view: () => ({ zoom: 1, panX: 0, panY: 0 }),
    size: () => ({ w: 1400, h: 900 }),
    hidden: () => false,
    requestFrame: () => {},
    cardChanged: () => {},
  });
  const rows = new Map(
    parents.map((parent_id, i) => {
      const id = i + 1;
      return [String(id), testNode({ id, parent_id, sort_order: id, title: `节点${id}` })];
    }),
  );
  arrangement.showMap(rows, new Map(), false);
  const corner = (id: number) => {
    const { pos_x, pos_y } = mm.mindmapState.nodes.get(String(id))!;
    return [pos_x, pos_y];
  };
  const shown = () => [...arrangement.scene.cards.keys()].map(Number).sort();
  return { mm, cv, scope, arrangement, rows, corner, shown };
}

it('makes room for a card that grows under an edit, and keeps its corner', () => {
  const { mm, cv, arrangement, corner } = arrange(null, 1, 1, 2);
  cv.setAutoCollapseMode(false);
  arrangement.focusNode('2', 'keep-position');
  const before = corner(2);
  mm.updateNode('2', { description: DECK });
  arrangement.sync();
  const { height } = arrangement.scene.cards.get('2')!.measure;
  expect(height).toBeGreaterThan(400);
  expect(corner(2)).toEqual(before);
  expect(corner(3)[1]).toBeGreaterThanOrEqual(before[1]! + height + 40);
});

it('centres an open card again when its deck comes, and when it changes its size on the way', () => {
  const { mm, scope, arrangement } = arrange(null, 1, 1);
  const bring = vi.fn(async () => {});
  scope.decks = { bring, bringAll: async () => {} };
  mm.updateNode('2', { description: null });
  arrangement.focusNode('2', 'center-in-viewport');
  expect(bring).toHaveBeenCalledWith(['2']);
  const centre = () => {
    const { node, measure } = arrangement.scene.cards.get('2')!;
    return [node.pos_x + measure.width / 2, node.pos_y + measure.height / 2];
  };
  expect(centre()).toEqual([700, 450]);
  mm.updateNode('2', { description: DECK });
  arrangement.sync();
  expect(arrangement.scene.cards.get('2')!.measure.height).toBeGreaterThan(400);
  expect(centre()).toEqual([700, 450]);

  const onItsWay = arrangement.scene.cards.get('2')!.measure;
  mm.updateNode('2', { description: serializeDeck([{ body: '正文\n\n'.repeat(10) }]) });
  arrangement.sync();
  expect(arrangement.scene.cards.get('2')!.measure.height).toBeLessThan(onItsWay.height);
  expect(centre()).toEqual([700, 450]);
});

it('shows the beginning of a card that is larger than the view', () => {
  const { mm, arrangement } = arrange(null, 1, 1);
  mm.updateNode('2', { description: serializeDeck([{ body: '- 一条要点\n'.repeat(60) }]) });
  arrangement.focusNode('2', 'center-in-viewport');
  const { node, measure } = arrangement.scene.cards.get('2')!;
  expect(measure.height).toBeGreaterThan(900);
  expect([node.pos_x + measure.width / 2, node.pos_y]).toEqual([700, 60]);
});

it('answers a click with one new layout', () => {
  const { mm, arrangement, shown } = arrange(null, 1, 1, 2, 3);
  const layouts = vi.fn();
  createRoot(() => createEffect(on(() => mm.mindmapState.nodes, layouts, { defer: true })));
  arrangement.focusNode('2', 'keep-position');
  arrangement.followSelection();
  expect(shown()).toEqual([1, 2, 3, 4]);
  expect(layouts).toHaveBeenCalledTimes(1);
});

it('keeps the folding and the place of a map that is loaded again', () => {
  const { arrangement, rows, corner, shown } = arrange(null, 1, 1, 2, 3);
  arrangement.focusNode('3', 'keep-position');
  const before = corner(3);
  const added = { ...rows.get('5')!, id: 6, parent_id: 3 };
  arrangement.showMap(new Map([...rows, ['6', added]]), new Map(), true);
  expect(shown()).toEqual([1, 2, 3, 5, 6]);
  expect(corner(3)).toEqual(before);
});

it('does not jump when the anchor is folded away', () => {
  const { mm, cv, arrangement, corner } = arrange(null, 1, 1, 2);
  cv.setAutoCollapseMode(false);
  const root = corner(1);
  mm.updateNode('2', { collapsed: 1 });
  arrangement.relayout('4', 'keep-position');
  expect(corner(1)).toEqual(root);
});

it('brings a map whose cards were all deleted and come back to the middle of the view', () => {
  const { mm, arrangement, rows } = arrange(null, 1, 1, 2);
  for (const nodes of [new Map(), rows]) {
    mm.setNodes(nodes);
    arrangement.relayout();
  }
  const { node, measure } = arrangement.scene.cards.get('1')!;
  expect([node.pos_x + measure.width / 2, node.pos_y + measure.height / 2]).toEqual([700, 450]);
});

it('keeps the map in place when it is loaded again while a selected card is dragged, or flies home', () => {
  const { arrangement, rows, corner } = arrange(null, 1, 1, 2);
  arrangement.focusNode('2', 'keep-position');
  const { glide, scene } = arrangement;
  glide.finish();
  const places = () => [1, 2, 3, 4].map(corner);
  const before = places();
  const reload = () => arrangement.showMap(new Map(rows), new Map(), true);
  glide.hold(scene.cards.get('2')!, 900, 700);
  reload();
  expect(places()).toEqual(before);
  glide.letGo('2');
  for (const time of [0, 30]) {
    glide.step(time);
    reload();
    expect(places()).toEqual(before);
  }
});

it('shows the rest of a map in which parents form a loop, also when a node of the loop is searched', () => {
  const { cv, arrangement, shown } = arrange(null, 1, 4, 3, 2);
  expect(shown()).toEqual([1, 2, 5]);
  arrangement.focusNode('2', 'center-in-viewport');
  arrangement.focusNode('3', 'center-in-viewport');
  expect(shown()).toEqual([1, 2, 5]);
  expect([...cv.canvasState.selectedNodeIds]).toEqual(['2']);
});

it('opens no card during a recall, and hides what it asks for', () => {
  const { cv, arrangement, shown } = arrange(null, 1, 2);
  cv.setRecallView(new Set(['3']), '2');
  arrangement.startLayoutAnimation('2');
  expect(arrangement.openCard.id).toBeNull();
  arrangement.relayout('2');
  expect(shown()).toEqual([1, 2]);
});
