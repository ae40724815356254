import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import '../bench/canvas/canvasBench.ts';
import { openCanvasPage } from '../bench/canvasPage.ts';
import { serializeDeck } from '../src/shared/deck.ts';
import type { MindmapEdge, MindmapNode } from '../src/shared/records/mindmap.ts';

/** A title with the branches below it. */
type Branch = [title: string, ...Branch[]];

const DECK = serializeDeck(
  ['第一页', '第二页'].map((title) => ({
    title,
    body: `${title}的正文，讲的是间隔重复。\n\n${'- 一条要点\n'.repeat(title === '第一页' ? 4 : 12)}`,
    narration: '',
    steps: [{ say: '讲稿', light: [] }],
  })),
);

let canvas: Awaited<ReturnType<typeof openCanvasPage>>;
let page: Page;
let logged: string[];

beforeAll(async () => {
  canvas = await openCanvasPage();
});

beforeEach(async () => {
  page = await canvas.browser.newPage({ viewport: { width: 1400, height: 900 } });
  await prepare(page);
});

afterEach(() => page.close());
afterAll(() => canvas.close());

async function prepare(opened: Page): Promise<void> {
  page = opened;
  logged = [];
  page.on('console', (message) => logged.push(message.text()));
  await page.goto(canvas.url);
}

/** Shows a map whose nodes are named by their titles; those marked with a star have slides. */
async function show(root: Branch): Promise<void> {
  const nodes: MindmapNode[] = [];
  const edges: MindmapEdge[] = [];
  const add = ([title, ...branches]: Branch, parent: MindmapNode | null, sort_order: number) => {
    const id = nodes.length + 1;
    const node: MindmapNode = {
      ...{ id, mindmap_id: 1, parent_id: parent?.id ?? null, node_type: parent ? 'branch' : 'root' },
      ...{
        title,
        content: '',
        description: title.endsWith('*') ? DECK : '',
        source_doc: '',
        source_chunk: '',
      },
      ...{
        no_cards: 0,
        recall_score: null,
        style: '{}',
        pos_x: 0,
        pos_y: 0,
        level: parent ? parent.level + 1 : 0,
      },
      ...{ sort_order, collapsed: 0, created_at: '', updated_at: '' },
    };
    nodes.push(node);
    if (parent) {
      const edge = {
        id,
        mindmap_id: 1,
        source_node_id: parent.id,
        target_node_id: id,
        style: '{}',
        created_at: '',
      };
      edges.push({ ...edge, edge_type: 'parent_child' });
    }
    for (const [index, branch] of branches.entries()) add(branch, node, index);
  };
  add(root, null, 0);
  await page.evaluate(([nodes, edges]) => canvasBench.show(nodes, edges), [nodes, edges] as const);
  await rest();
}

/** Until nothing moves any more. */
async function rest(): Promise<void> {
  await page.evaluate(async () => {
    const boxes = () => JSON.stringify([...canvasBench.engine.scene.cards.values()].map((card) => card.box));
    let before = '';
    while (before !== boxes()) {
      before = boxes();
      await new Promise((resolve) => setTimeout(resolve, 60));
    }
  });
}

interface ScreenBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The shown cards by title, in pixels on the page. */
function cards(): Promise<Record<string, ScreenBox>> {
  return page.evaluate(() => {
    const { zoom, panX, panY } = canvasBench.cv.canvasState;
    const shown = Array.from(canvasBench.engine.scene.cards.values(), ({ node, box }) => [
      node.title,
      { x: box.x * zoom + panX, y: box.y * zoom + panY, w: box.w * zoom, h: box.h * zoom },
    ]);
    return Object.fromEntries(shown);
  });
}

/** A point on a card, from its top-left corner or as a share of its height. */
async function pointOn(title: string, height = 0.5): Promise<[number, number]> {
  const { x, y, h } = (await cards())[title]!;
  return [x + 14, y + h * height];
}

async function click(title: string): Promise<void> {
  await page.mouse.click(...(await pointOn(title, 0.2)));
  await rest();
}

async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await page.mouse.move(...from);
  await page.mouse.down();
  await page.mouse.move(...to, { steps: 8 });
  await page.mouse.up();
}

const view = () =>
  page.evaluate(() => {
    const { zoom, panX, panY } = canvasBench.cv.canvasState;
    return { zoom, panX, panY };
  });

const setView = (next: { zoom: number; panX: number; panY: number }) =>
  page.evaluate((view) => {
    canvasBench.engine.setView(view);
    canvasBench.engine.markDirty();
  }, next);

const nodeNamed = (title: string) =>
  page.evaluate(
    (wanted) => [...canvasBench.mm.mindmapState.nodes.values()].find((node) => node.title === wanted)!,
    title,
  );

const autoCollapse = (on: boolean) => page.evaluate((on) => canvasBench.cv.setAutoCollapseMode(on), on);

const overlaps = (boxes: ScreenBox[]) =>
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
  await new Promise((resolve) => setTimeout(resolve, 100));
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
  await autoCollapse(false);
  await show(['根', ['甲*', ['甲1'], ['甲2']], ['乙', ['乙1'], ['乙2'], ['乙3']], ['丙', ['丙1']], ['丁']]);
  await page.evaluate(() => {
    const seen: ScreenBox[][] = [];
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
  const frames = await page.evaluate(() => (window as unknown as { seen: ScreenBox[][] }).seen);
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

it('draws every frame of a card that is folded away while it closes', async () => {
  await autoCollapse(false);
  await show(['根', ['甲*']]);
  await click('甲*');
  await page.mouse.click(60, 860);
  await page.evaluate(async () => {
    const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
    await wait(60);
    void canvasBench.ws.edits.toggleCollapsed('1');
    await wait(500);
  });
  expect(Object.keys(await cards())).toEqual(['根']);
  expect(logged.join()).not.toContain('这一帧作废');
});

it('moves a card into the sibling on whose middle it is dropped', async () => {
  await autoCollapse(false);
  await show(['根', ['甲', ['甲1']], ['乙']]);
  await drag(await pointOn('甲'), await pointOn('乙'));
  await rest();
  const [parent, moved] = [await nodeNamed('乙'), await nodeNamed('甲')];
  expect([moved.parent_id, moved.level, moved.sort_order]).toEqual([parent.id, 2, 0]);
  const boxes = await cards();
  expect(boxes.甲!.x).toBeGreaterThan(boxes.乙!.x + boxes.乙!.w);
});

it('lets a card that was dropped on nothing go home, and a click select it', async () => {
  await autoCollapse(false);
  await show(['根', ['甲'], ['乙']]);
  const before = await cards();
  await drag(await pointOn('甲'), [1000, 800]);
  await rest();
  expect(await cards()).toEqual(before);
  expect(await page.evaluate(() => canvasBench.cv.canvasState.selectedNodeIds.size)).toBe(0);
  await click('乙');
  expect(await page.evaluate(() => [...canvasBench.cv.canvasState.selectedNodeIds])).toEqual(['3']);
});

it('keeps the view of a hidden canvas, and centres a map that was loaded meanwhile', async () => {
  await show(['根', ['甲']]);
  const hide = (hidden: boolean) =>
    page.evaluate(async (hidden) => {
      document.getElementById('root')!.style.display = hidden ? 'none' : '';
      await new Promise((resolve) => setTimeout(resolve, 100));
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

it('presses the button that is drawn, also on an open card that is not selected', async () => {
  await show(['根', ['甲*']]);
  await click('甲*');
  await page.evaluate(() => canvasBench.cv.clearSelection());
  await rest();
  const { x, y, w, h } = (await cards())['甲*']!;
  const pressed = await page.evaluate(
    async ({ left, right, bottom }) => {
      const hits: string[] = [];
      for (let at = left; at < right; at += 4) {
        canvasBench.calls.length = 0;
        for (const type of ['mousedown', 'mouseup']) {
          const event = new MouseEvent(type, { clientX: at, clientY: bottom, bubbles: true });
          canvasBench.engine.canvas.dispatchEvent(event);
        }
        canvasBench.cv.clearSelection();
        if (canvasBench.calls.length > 0) hits.push(String(canvasBench.calls[0]![0]));
      }
      return [...new Set(hits)];
    },
    { left: x + 20, right: x + w - 20, bottom: y + h - 27 },
  );
  expect(pressed).not.toContain('recall');
  expect(pressed).toContain('play');
});

it('asks about the text that is selected on a card, which stays where it is', async () => {
  await show(['根', ['甲*']]);
  await click('甲*');
  const before = (await cards())['甲*']!;
  const end = { x: before.x + 180, y: before.y + 134 };
  await drag([before.x + 40, end.y], [end.x, end.y]);
  expect((await cards())['甲*']).toEqual(before);
  const selected = await page.evaluate(() => canvasBench.engine.selectedText());
  expect(selected).toMatch(/^\S.*\S$/);

  const asked = await page.evaluate(({ x, y }) => {
    const { engine, calls } = canvasBench;
    const selection = engine.extras.textSelection;
    for (let below = 0; below < 60; below += 4) {
      engine.setTextSelection(selection);
      for (const type of ['mousedown', 'mouseup']) {
        const event = new MouseEvent(type, { clientX: x + 10, clientY: y + below, bubbles: true });
        engine.canvas.dispatchEvent(event);
      }
      const ask = calls.find(([name]) => name === 'ask');
      if (ask) return ask;
    }
    return null;
  }, end);
  expect(asked).toEqual(['ask', '2', selected]);
});

it('walks and folds by keys, but not behind a dialog', async () => {
  await show(['根', ['甲', ['甲1']], ['乙']]);
  await click('根');
  const selected = () =>
    page.evaluate(() => {
      const [id] = canvasBench.cv.canvasState.selectedNodeIds;
      return canvasBench.mm.mindmapState.nodes.get(id!)!.title;
    });
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowRight');
  expect(await selected()).toBe('甲1');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowDown');
  expect(await selected()).toBe('乙');
  await page.keyboard.press('ArrowDown');
  expect(await selected()).toBe('乙');
  await rest();
  const { x, y, w, h } = (await cards()).乙!;
  expect([Math.round(x + w / 2), Math.round(y + h / 2)]).toEqual([700, 450]);

  await page.evaluate(() =>
    document.body.insertAdjacentHTML('beforeend', '<div aria-modal="true"><button></button></div>'),
  );
  await page.focus('[aria-modal] button');
  await page.keyboard.press('Delete');
  expect(Object.keys(await cards())).toContain('乙');
  await page.evaluate(() => document.querySelector('[aria-modal]')!.remove());
  await page.keyboard.press('Delete');
  expect(Object.keys(await cards())).not.toContain('乙');
});

it('finds a node by its slides, inside a folded branch', async () => {
  await autoCollapse(false);
  await show(['根', ['甲', ['甲1*']], ['乙']]);
  await page.click('[title="全部折叠"]');
  await rest();
  expect(Object.keys(await cards())).toEqual(['根']);
  await page.click('[title="搜索节点"]');
  await page.keyboard.type('间隔重复');
  await page.keyboard.press('Enter');
  await rest();
  const { x, w } = (await cards())['甲1*']!;
  expect(Math.round(x + w / 2)).toBe(700);
  expect(await page.textContent('.search-count')).toBe('1 / 1');
});

it('is sharp on a fine screen, and takes fingers', async () => {
  await page.close();
  const context = await canvas.browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
  });
  await prepare(await context.newPage());
  await show(['根', ['甲*']]);
  const backing = () =>
    page.evaluate(() => [canvasBench.engine.canvas.width, canvasBench.engine.canvas.height]);
  expect(await backing()).toEqual([780, 1688]);

  const browser = await context.newCDPSession(page);
  const touch = (type: string, ...points: [number, number][]) =>
    browser.send('Input.dispatchTouchEvent', {
      type: type as 'touchStart',
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
    });
  const calls = () => page.evaluate(() => canvasBench.calls.splice(0).map(([name]) => name));
  const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

  const [x, y] = await pointOn('根');
  await touch('touchStart', [x, y]);
  await touch('touchMove', [x + 11, y]);
  await wait(650);
  await touch('touchEnd');
  expect(await calls()).toEqual([]);
  await rest();

  await touch('touchStart', [x, y]);
  await wait(650);
  await touch('touchEnd');
  expect(await calls()).toEqual(['contextMenu']);
  expect(await page.evaluate(() => [...canvasBench.cv.canvasState.selectedNodeIds])).toEqual(['1']);
  await rest();

  for (const shift of [0, 10]) {
    await touch('touchStart', [x + shift, y]);
    await touch('touchEnd');
  }
  await wait(100);
  expect(await calls()).toEqual(['doubleClick']);

  await setView({ zoom: 1, panX: 0, panY: 0 });
  await touch('touchStart', [100, 400], [200, 400]);
  await touch('touchMove', [60, 410], [260, 410]);
  const { zoom, panX, panY } = await view();
  expect([zoom, panX, panY].map(Math.round)).toEqual([2, -140, -390]);
  await touch('touchEnd');
  await context.close();
});
