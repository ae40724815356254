/** One open map with nothing around its canvas, driven through `window.canvasBench`. */
import '../../src/page/ui/tokens.css';
import '../../src/page/ui/base.css';
import { createComponent } from 'solid-js';
import { render } from 'solid-js/web';
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../../src/page/canvas/MindmapCanvas.tsx';
import { createWorkspaceScope } from '../../src/page/workspace/scope.ts';
import { createDesktopApi } from '../../src/shared/api/desktopApi.ts';
import type { Mindmap, TreeItem } from '../../src/shared/records/mindmap.ts';
import './canvasBench.ts';
import { measureCanvas } from './measure.ts';

async function callHost(channel: string, args: unknown[]): Promise<unknown> {
  const response = await fetch('/call', { method: 'POST', body: JSON.stringify({ channel, args }) });
  return response.json();
}

globalThis.desktopAPI = createDesktopApi({ invoke: callHost, subscribe: () => () => {}, send() {} });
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

async function open({ title, children = [] }: TreeItem): Promise<void> {
  await ws.load((await callHost('bench:createMap', [{ title }, children])) as Mindmap);
}

globalThis.canvasBench = { ws, engine, calls, open, measure: (count) => measureCanvas(engine, count) };
