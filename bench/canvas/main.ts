/** One canvas with a map of its own and nothing around it, driven through `window.canvasBench`. */
import '../../src/page/ui/tokens.css';
import '../../src/page/ui/base.css';
import { createComponent } from 'solid-js';
import { render } from 'solid-js/web';
import { createCardUiState } from '../../src/page/canvas/card/state.ts';
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../../src/page/canvas/MindmapCanvas.tsx';
import type { CanvasScope } from '../../src/page/canvas/scope.ts';
import { createCanvasViewStore, createMindmapStore } from '../../src/page/workspace/stores.ts';
import type { MindmapEdge, MindmapNode } from '../../src/shared/records/mindmap.ts';
import './canvasBench.ts';
import { generateMap } from './generatedMap.ts';
import { measureCanvas } from './measure.ts';
import { createMemoryEdits } from './memoryEdits.ts';

const mm = createMindmapStore();
const cv = createCanvasViewStore();
let engine!: CanvasEngine;
const ws: CanvasScope = {
  mm,
  cv,
  render: createCardUiState(),
  edits: createMemoryEdits(mm, cv, () => engine),
  undo: { undo: async () => {}, redo: async () => {} },
  foreground: () => true,
};
const calls: unknown[][] = [];
const note =
  (name: string) =>
  (...args: unknown[]) => {
    calls.push([name, ...args]);
  };

function show(nodes: MindmapNode[], edges: MindmapEdge[], keepViewport = false): void {
  engine.showMap(
    new Map(nodes.map((node) => [String(node.id), node])),
    new Map(edges.map((edge) => [String(edge.id), edge])),
    keepViewport,
  );
}

render(
  () =>
    createComponent(MindmapCanvas, {
      ws,
      enableNodePlayback: true,
      onEngineReady: (ready) => {
        engine = ready;
      },
      onNodeDoubleClick: note('doubleClick'),
      onNodeContextMenu: note('contextMenu'),
      onAskAboutSelection: note('ask'),
      onPlaySlides: note('play'),
      onFlashcardBadge: note('flashcards'),
      onRecall: note('recall'),
      onMasteryDotHover: note('mastery'),
    }),
  document.getElementById('root')!,
);

function measure(count: number) {
  const { nodes, edges } = generateMap(count);
  return measureCanvas(ws, engine, () => show(nodes, edges));
}

globalThis.canvasBench = { mm, cv, ws, engine, calls, show, generateMap, measure };
