/** A map on a canvas with nothing around it, handled as a person does: by what is seen, with cards named by their titles. */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import '../bench/canvas/canvasBench.ts';
import { openCanvasPage } from '../bench/canvasPage.ts';
import type { Rect, View } from '../src/page/canvas/geometry.ts';
import { serializeDeck } from '../src/shared/deck.ts';
import type { TreeItem } from '../src/shared/records/mindmap.ts';
import { fingersOn } from './browser.ts';

/** A title with the branches below it; a title with a star has slides. */
export type Branch = [title: string, ...Branch[]];

const DECK = serializeDeck(
  ['第一页', '第二页'].map((title) => ({
    title,
    body: `${title}的正文，讲的是间隔重复。\n\n${'- 一条要点\n'.repeat(title === '第一页' ? 4 : 12)}`,
    narration: '',
    steps: [{ say: '讲稿', light: [] }],
  })),
);

export let canvas: Awaited<ReturnType<typeof openCanvasPage>>;
export let page: Page;
/** What the page has written to its console. */
export let logged: string[];

/** Gives every test of the file a page of its own. */
export function useCanvas(): void {
  beforeAll(async () => {
    canvas = await openCanvasPage();
  });
  beforeEach(async () => {
    await usePage(await canvas.browser.newPage({ viewport: { width: 1400, height: 900 } }), canvas.url);
  });
  afterEach(() => page.close());
  afterAll(() => canvas?.close());
}

/** Makes a page the one that everything here is about. */
export async function usePage(opened: Page, url: string): Promise<void> {
  page = opened;
  logged = [];
  page.on('console', (message) => logged.push(message.text()));
  await page.goto(url);
}

const itemOf = ([title, ...branches]: Branch): TreeItem => ({
  title,
  description: title.endsWith('*') ? DECK : '',
  children: branches.map(itemOf),
});

export async function show(root: Branch): Promise<void> {
  await page.evaluate((root) => canvasBench.open(root), itemOf(root));
  await rest();
}

export const rest = () => page.evaluate(() => canvasBench.rest());

/** From now on each frame comes a sixtieth of a second after the one before, however busy the machine is. */
export const steadyClock = () =>
  page.evaluate(() => {
    let now = performance.now();
    performance.now = () => now;
    const tick = () => {
      now += 1000 / 60;
      requestAnimationFrame(tick);
    };
    tick();
  });

/** The shown cards by title, in pixels on the page. */
export function cards(): Promise<Record<string, Rect>> {
  return page.evaluate(() => {
    const { zoom, panX, panY } = canvasBench.ws.cv.canvasState;
    const shown = Array.from(canvasBench.engine.scene.cards.values(), ({ node, box }) => [
      node.title,
      { x: box.x * zoom + panX, y: box.y * zoom + panY, w: box.w * zoom, h: box.h * zoom },
    ]);
    return Object.fromEntries(shown);
  });
}

/** A point on a card, from its top-left corner or as a share of its height. */
export async function pointOn(title: string, height = 0.5): Promise<[number, number]> {
  const { x, y, h } = (await cards())[title]!;
  return [x + 14, y + h * height];
}

export async function click(title: string): Promise<void> {
  await page.mouse.click(...(await pointOn(title, 0.2)));
  await rest();
}

export async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await page.mouse.move(...from);
  await page.mouse.down();
  await page.mouse.move(...to, { steps: 8 });
  await page.mouse.up();
}

export const fingers = () => fingersOn(page);

export const view = () =>
  page.evaluate(() => {
    const { zoom, panX, panY } = canvasBench.ws.cv.canvasState;
    return { zoom, panX, panY };
  });

export const setView = (next: View) =>
  page.evaluate((view) => {
    canvasBench.engine.setView(view);
    canvasBench.engine.markDirty();
  }, next);

export const nodeNamed = (title: string) =>
  page.evaluate(
    (wanted) => [...canvasBench.ws.mm.mindmapState.nodes.values()].find((node) => node.title === wanted)!,
    title,
  );

export const selectedTitles = () =>
  page.evaluate(() => {
    const { cv, mm } = canvasBench.ws;
    return Array.from(cv.canvasState.selectedNodeIds, (id) => mm.mindmapState.nodes.get(id)!.title);
  });

export const autoCollapse = (on: boolean) =>
  page.evaluate((on) => canvasBench.ws.cv.setAutoCollapseMode(on), on);
