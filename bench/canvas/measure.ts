/** Takes the times of a canvas from inside its page. */
import type { CanvasEngine } from '../../src/page/canvas/engine/CanvasEngine.ts';
import { keyed } from '../../src/page/canvas/stores.ts';
import { drawBareCards } from './bareCanvas.ts';
import type { Figures } from './canvasBench.ts';
import { generateMap } from './generatedMap.ts';

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1] ?? 0;
/** Above this lies one frame in twenty: those that the machine has disturbed. */
const most = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? 0;

/** The duration of every frame from now on. */
function recordFrames(): number[] {
  const frames: number[] = [];
  const request = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (draw) =>
    request((time) => {
      const start = performance.now();
      draw(time);
      frames.push(performance.now() - start);
    });
  return frames;
}

export async function measureCanvas(engine: CanvasEngine, count: number): Promise<Figures> {
  const { cv } = engine.scope;
  const { nodes, edges } = generateMap(count);
  const frames = recordFrames();
  /** From the call to the end of the frame that it leads to. */
  const untilDrawn = async (act: () => void) => {
    frames.length = 0;
    const start = performance.now();
    act();
    const acted = performance.now() - start;
    while (frames.length === 0) await wait(1);
    return acted + frames[0]!;
  };

  cv.setAutoCollapseMode(false);
  // What making the nodes has left to clean up is not the canvas's affair.
  await wait(1000);
  const firstPicture = await untilDrawn(() => engine.showMap(keyed(nodes), keyed(edges)));
  await wait(500);

  // Away from the root, where cards stand close together.
  const cards = Array.from(engine.scene.cards.values());
  const { x, y } = cards[cards.length >> 1]!.box;
  engine.setView({ zoom: 1, panX: 600 - x, panY: 400 - y });
  engine.markDirty();

  const clicks: number[] = [];
  const moves: number[] = [];
  for (let i = 0; i < 9; i++) {
    const { x, y } = cardToClick(engine);
    const mouse = (type: string) =>
      engine.canvas.dispatchEvent(new MouseEvent(type, { clientX: x, clientY: y, bubbles: true }));
    clicks.push(
      await untilDrawn(() => {
        mouse('mousedown');
        mouse('mouseup');
      }),
    );
    await wait(500);
    moves.push(...frames);
  }

  const folds = { 0: [] as number[], 1: [] as number[] };
  for (const collapsed of [1, 0, 1, 0, 1, 0] as const) {
    folds[collapsed].push(await untilDrawn(() => engine.foldAll(collapsed)));
    await wait(500);
    moves.push(...frames);
  }

  frames.length = 0;
  for (let i = 0; i < 60; i++) {
    const { zoom, panX, panY } = cv.canvasState;
    engine.setView({ zoom: zoom * (i < 30 ? 0.95 : 1 / 0.95), panX: panX + 9, panY: panY + 5 });
    engine.markDirty();
    await wait(20);
  }
  moves.push(...frames);

  await wait(500);
  frames.length = 0;
  await wait(1000);
  return {
    bare: drawBareCards(count),
    firstPicture,
    click: median(clicks),
    fold: median(folds[1]),
    unfold: median(folds[0]),
    frame: most(moves),
    framesAtRest: frames.length,
  };
}

/** A closed card near the middle of the view, by the corner that stays where it is. */
function cardToClick(engine: CanvasEngine): { x: number; y: number } {
  const { zoom, panX, panY } = engine.scope.cv.canvasState;
  const { clientWidth, clientHeight } = engine.canvas;
  const distance = ({ x, y }: { x: number; y: number }) =>
    Math.hypot(x - clientWidth / 2, y - clientHeight / 2);
  return Array.from(engine.scene.cards.values())
    .filter((card) => card.id !== engine.expandedNodeId)
    .map(({ box }) => ({ x: (box.x + 12) * zoom + panX, y: (box.y + 12) * zoom + panY }))
    .filter(({ x, y }) => x > 0 && y > 0 && x < clientWidth && y < clientHeight)
    .reduce((nearest, corner) => (distance(corner) < distance(nearest) ? corner : nearest));
}
