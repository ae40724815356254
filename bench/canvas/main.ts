/** One open map with nothing around its canvas, driven through `window.canvasBench`. */
import '../../src/page/ui/tokens.css';
import '../../src/page/ui/base.css';
import { createComponent } from 'solid-js';
import { render } from 'solid-js/web';
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../../src/page/canvas/MindmapCanvas.tsx';
import { fetchSlideLayouter } from '../../src/page/canvas/markdown/slideLayouter.ts';
import { createWorkspaceScope } from '../../src/page/workspace/scope.ts';
import { createDesktopApi } from '../../src/shared/api/desktopApi.ts';
import type { Mindmap, TreeItem } from '../../src/shared/records/mindmap.ts';
import './canvasBench.ts';
import { measureCanvas } from './measure.ts';

let callsUnderWay = 0;

async function callHost(channel: string, args: unknown[]): Promise<unknown> {
  callsUnderWay++;
  try {
    const response = await fetch('/call', { method: 'POST', body: JSON.stringify({ channel, args }) });
    return await response.json();
  } finally {
    callsUnderWay--;
  }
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
      onNodeContextMenuLeft: note('contextMenuLeft'),
      onAskAboutSelection: note('ask'),
      onPlaySlides: note('play'),
      onFlashcardBadge: note('flashcards'),
      onRecall: note('recall'),
      onMasteryDotHover: note('mastery'),
    }),
  document.getElementById('root')!,
);

async function open({ title, children = [] }: TreeItem): Promise<void> {
  // Until it is here, cards with slides stay closed.
  await fetchSlideLayouter();
  await ws.load((await callHost('bench:createMap', [{ title }, children])) as Mindmap);
}

const QUIET_FRAMES = 3;

async function rest(): Promise<void> {
  let drawn = 0;
  const stop = engine.onFrame(() => drawn++);
  for (let quiet = 0; quiet < QUIET_FRAMES; quiet++) {
    const before = drawn;
    await new Promise((resolve) => requestAnimationFrame(resolve));
    if (drawn > before || callsUnderWay > 0) quiet = 0;
  }
  stop();
}

const measure = (count: number) => measureCanvas(engine, count);

globalThis.canvasBench = { ws, engine, calls, open, rest, measure };
