import { expect, it } from 'vitest';
import type { Rect } from '../src/page/canvas/geometry.ts';
import {
  autoCollapse,
  type Branch,
  cards,
  click,
  drag,
  logged,
  nodeNamed,
  page,
  pointOn,
  rest,
  setView,
  show,
  steadyClock,
  useCanvas,
  view,
} from './canvasMap.ts';

useCanvas();

const overlaps = (boxes: Rect[]) =>
  boxes.flatMap((a, i) =>
    boxes
      .slice(i + 1)
      .filter(
        (b) => a.x + a.w > b.x + 1 && b.x + b.w > a.x + 1 && a.y + a.h > b.y + 1 && b.y + b.h > a.y + 1,
      ),
  );

const FOUR_BY_FOUR: Branch = [
  '根',
  ...['甲', '乙', '丙', '丁'].map(
    (name): Branch => [name, [`${name}1`], [`${name}2`], [`${name}3`], [`${name}4`]],
  ),
];

it('zooms by the wheel around the pointer', async () => {
  await show(FOUR_BY_FOUR);
  await setView({ zoom: 1, panX: 0, panY: 0 });
  await page.mouse.move(100, 50);
  await page.mouse.wheel(0, -100);
  const { zoom, panX, panY } = await view();
  expect([zoom, panX, panY].map((value) => Math.round(value * 1e6) / 1e6)).toEqual([1.1, -10, -5]);
  for (let i = 0; i < 50; i++) await page.mouse.wheel(0, 100);
  await expect.poll(async () => (await view()).zoom).toBeCloseTo(0.1);
});

it('zooms as far as the fingers go on a trackpad, and by whole notches of a wheel', async () => {
  await show(FOUR_BY_FOUR);
  const zoomAfter = async (
    times: number,
    movement: Pick<WheelEventInit, 'deltaX' | 'deltaY' | 'deltaMode' | 'ctrlKey'>,
  ) => {
    await setView({ zoom: 1, panX: 0, panY: 0 });
    await page.evaluate(
      ([times, movement]) => {
        for (let i = 0; i < times; i++)
          canvasBench.engine.canvas.dispatchEvent(new WheelEvent('wheel', movement));
      },
      [times, movement] as const,
    );
    return (await view()).zoom;
  };
  expect(await zoomAfter(30, { deltaY: -5, deltaX: 1.5 })).toBeCloseTo(1.1 ** 3);
  expect(await zoomAfter(30, { deltaY: 2.5 })).toBeCloseTo(0.9 ** 1.5);
  expect(await zoomAfter(30, { deltaY: -1, deltaX: 8 })).toBe(1);
  // Fingers that pinch come with Ctrl, and so may a wheel.
  expect(await zoomAfter(30, { deltaY: -2, ctrlKey: true })).toBeCloseTo(1.1 ** 6);
  expect(await zoomAfter(1, { deltaY: -100, ctrlKey: true })).toBe(1.1);
  expect(await zoomAfter(1, { deltaY: 3, deltaMode: 1 })).toBe(0.9);
});

it('zooms by the pinch of a trackpad in Safari too, and the page stays as it is', async () => {
  await show(FOUR_BY_FOUR);
  await setView({ zoom: 1, panX: 0, panY: 0 });
  const stopped = await page.evaluate(() =>
    [
      ['gesturestart', 1],
      ['gesturechange', 1.5],
      ['gesturechange', 2],
      ['gesturestart', 1],
      ['gesturechange', 0.75],
    ].map(([type, scale]) => {
      const event = new MouseEvent(type as string, { clientX: 100, clientY: 50, cancelable: true });
      return !canvasBench.engine.canvas.dispatchEvent(Object.assign(event, { scale }));
    }),
  );
  expect(stopped).not.toContain(false);
  expect(await view()).toEqual({ zoom: 1.5, panX: -50, panY: -25 });
});

it('brings a lost map back once and then rests', async () => {
  await show(FOUR_BY_FOUR);
  const frames = await page.evaluate(async () => {
    const request = requestAnimationFrame;
    let count = 0;
    window.requestAnimationFrame = (draw) =>
      request((time) => {
        count++;
        draw(time);
      });
    canvasBench.engine.setView({ zoom: 5, panX: 100_000, panY: 0 });
    canvasBench.engine.markDirty();
    await new Promise((resolve) => setTimeout(resolve, 500));
    return count;
  });
  expect(frames).toBe(2);
  expect(logged.filter((line) => line.includes('镜头不在图上'))).toHaveLength(1);
  const inView = Object.values(await cards()).filter(
    ({ x, y, w, h }) => x < 1400 && x + w > 0 && y < 900 && y + h > 0,
  );
  expect(inView).not.toEqual([]);
});

it('leaves the view alone while the user pans it over a gap', async () => {
  await show(FOUR_BY_FOUR);
  await page.mouse.move(700, 450);
  await page.mouse.move(60, 860);
  await page.mouse.down();
  await page.mouse.move(-5000, 860, { steps: 4 });
  const during = await view();
  await page.waitForTimeout(100);
  expect(await view()).toEqual(during);
  expect(logged.join()).not.toContain('镜头不在图上');
});

it('holds the map under the hand, also when the wheel turns meanwhile', async () => {
  await show(FOUR_BY_FOUR);
  const worldAt = async (x: number, y: number) => {
    const { zoom, panX, panY } = await view();
    return [(x - panX) / zoom, (y - panY) / zoom].map(Math.round);
  };
  const held = await worldAt(60, 860);
  await page.mouse.move(60, 860);
  await page.mouse.down();
  await page.mouse.move(100, 800, { steps: 4 });
  await page.mouse.wheel(0, -100);
  await expect.poll(async () => (await view()).zoom).toBeCloseTo(1.1);
  await page.mouse.move(180, 700, { steps: 4 });
  expect(await worldAt(180, 700)).toEqual(held);
});

it('keeps only the selected path open, and restores the rest when the mode is switched off', async () => {
  await show(['根', ['甲', ['甲1'], ['甲2']], ['乙', ['乙1']]]);
  await click('甲');
  expect(Object.keys(await cards()).sort()).toEqual(['乙', '根', '甲', '甲1', '甲2'].sort());
  await page.click('[title="自动收展"]');
  await rest();
  expect(Object.keys(await cards())).toHaveLength(6);
});

it('never lets cards overlap, not even on their way', async () => {
  await steadyClock();
  await autoCollapse(false);
  await show(['根', ['甲*', ['甲1'], ['甲2']], ['乙', ['乙1'], ['乙2'], ['乙3']], ['丙', ['丙1']], ['丁']]);
  await page.evaluate(() => {
    const seen: Rect[][] = [];
    const watch = () => {
      seen.push(Array.from(canvasBench.engine.scene.cards.values(), ({ box }) => ({ ...box })));
      requestAnimationFrame(watch);
    };
    requestAnimationFrame(watch);
    Object.assign(window, { seen });
  });
  const before = (await cards())['甲*']!;
  await click('甲*');
  const opened = (await cards())['甲*']!;
  expect([opened.x, opened.y]).toEqual([before.x, before.y]);
  expect(opened.h).toBeGreaterThan(300);
  await page.keyboard.press('PageDown');
  await rest();
  expect((await cards())['甲*']!.h).toBeGreaterThan(opened.h + 100);
  const frames = await page.evaluate(() => (window as unknown as { seen: Rect[][] }).seen);
  expect(frames.length).toBeGreaterThan(20);
  expect(frames.flatMap(overlaps)).toEqual([]);

  await setView({ zoom: 0.5, panX: 200, panY: 300 });
  const sibling = (await cards()).丁!;
  await drag(await pointOn('丙'), await pointOn('丁', 0.9));
  await rest();
  expect((await nodeNamed('丙')).sort_order).toBe(3);
  expect((await cards()).丁).toEqual(sibling);
  expect(overlaps(Object.values(await cards()))).toEqual([]);
});

it('moves nothing for whoever has asked the system to keep still', async () => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await show(['根', ['甲*', ['甲1']], ['乙']]);
  const frames = await page.evaluate(
    async (root) => {
      const { engine } = canvasBench;
      const seen: string[] = [];
      engine.focusNode(root, 'center-in-viewport');
      engine.celebrateAtViewport('finish');
      engine.setFitNode(root);
      for (let frame = 0; frame < 6; frame++) {
        await new Promise(requestAnimationFrame);
        const { zoom, panX, panY } = canvasBench.ws.cv.canvasState;
        const boxes = Array.from(engine.scene.cards.values(), ({ box }) => box);
        seen.push(JSON.stringify([zoom, panX, panY, boxes]) + engine.canvas.toDataURL());
      }
      return seen;
    },
    String((await nodeNamed('甲*')).id),
  );
  expect(new Set(frames.slice(2)).size).toBe(1);
});

it('draws every frame of a card that is folded away while it closes', async () => {
  await steadyClock();
  await autoCollapse(false);
  await show(['根', ['甲*']]);
  await click('甲*');
  const { id } = await nodeNamed('根');
  await page.mouse.click(60, 860);
  await page.evaluate(async (id) => {
    for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame);
    await canvasBench.ws.edits.toggleCollapsed(String(id));
  }, id);
  await rest();
  expect(Object.keys(await cards())).toEqual(['根']);
  expect(logged.join()).not.toContain('这一帧作废');
});

it('keeps the view of a hidden canvas, and centres a map that was loaded meanwhile', async () => {
  await show(['根', ['甲']]);
  const hide = (hidden: boolean) =>
    page.evaluate(async (hidden) => {
      document.getElementById('root')!.style.display = hidden ? 'none' : '';
      // The canvas hears of it after a frame.
      for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    }, hidden);
  const before = await view();
  await hide(true);
  await page.evaluate(() => canvasBench.engine.markDirty());
  await hide(false);
  expect(await view()).toEqual(before);

  await hide(true);
  await setView({ zoom: 1, panX: 5000, panY: 5000 });
  await show(['新根', ['乙']]);
  await hide(false);
  const { x, y, w, h } = (await cards()).新根!;
  expect([Math.round(x + w / 2), Math.round(y + h / 2)]).toEqual([700, 450]);
});

it('draws the next frame whole after one that failed', async () => {
  await show(FOUR_BY_FOUR);
  const picture = () => page.evaluate(() => canvasBench.engine.canvas.toDataURL());
  const whole = await picture();
  await page.evaluate(async () => {
    const { fillText } = CanvasRenderingContext2D.prototype;
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    CanvasRenderingContext2D.prototype.fillText = () => {
      throw new Error('no font');
    };
    canvasBench.engine.markDirty();
    await nextFrame();
    CanvasRenderingContext2D.prototype.fillText = fillText;
    canvasBench.engine.markDirty();
    await nextFrame();
  });
  expect(logged.join()).toContain('这一帧作废');
  expect(await picture()).toBe(whole);
});
