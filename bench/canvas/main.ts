/** One open map with nothing around its canvas and no host behind it, driven through `window.canvasBench`. */
import '../../src/page/ui/tokens.css';
import '../../src/page/ui/base.css';
import { createComponent } from 'solid-js';
import { render } from 'solid-js/web';
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../../src/page/canvas/MindmapCanvas.tsx';
import { createMemoryHost } from '../../src/page/workspace/memoryHost.fixture.ts';
import { createWorkspaceScope } from '../../src/page/workspace/scope.ts';
import type { TreeItem } from '../../src/shared/records/mindmap.ts';
import './canvasBench.ts';
import { measureCanvas } from './measure.ts';

globalThis.desktopAPI = createMemoryHost().api;
const ws = createWorkspaceScope();
ws.setForeground(true);
let engine!: CanvasEngine;
const calls: unknown[][] = [];
const note =
  (name: string) =>
  (...args: unknown[]) => {
    calls.push([name, ...args]);
  };

render(
  () =>
    createComponent(MindmapCanvas, {
      ws,
      enableNodePlayback: true,
      onEngineReady: (ready) => {
        engine = ready;
        ws.attachCanvas(ready);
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

let opened = 0;

async function open({ title, children = [] }: TreeItem): Promise<void> {
  const target = { task_id: ++opened, new_map: { title } };
  const { mindmap } = await desktopAPI.db.insertNodeTree({ ...target, items: children });
  await ws.load(mindmap!);
}

globalThis.canvasBench = { ws, engine, calls, open, measure: (count) => measureCanvas(engine, count) };
