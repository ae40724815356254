/**
 * What people feel of a large map: from the click in the list to the picture, what another call has to wait meanwhile,
 * what comes over the line, and coming back to the page. All in the built program, in a real browser.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { launchBrowser } from '../e2e/browser.ts';
import { type RunningHost, startHost } from '../e2e/host.ts';
import { closeDatabase, getDatabase, useDatabaseFolder } from '../src/db/index.ts';
import { importMindmaps } from '../src/db/maps/imports.ts';
import { drawBareCards } from './canvas/bareCanvas.ts';
import { generateMap } from './canvas/generatedMap.ts';
import { openLine, SLOW_4G, WEAK_WIFI } from './line.ts';
import { show, showOther } from './measure.ts';
import { watchCalls } from './watchCalls.ts';

const LARGE = 20_000;
const SMALL = 500;
const USUAL = 300;
/** Decks of about 6 KB. */
const SLIDES = 2;
const MB = 1024 * 1024;
/** Ratios to the bare canvas that the ways to the picture should not exceed, also on a busy machine. */
const CLICK_LIMIT = 40;
const COLD_LIMIT = 8;

export async function benchOpening(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-bench-'));
  try {
    await fill(folder);
    const host = await startHost({ dataFolder: folder });
    const browser = await launchBrowser();
    try {
      await benchLargeMap(host, browser);
      await benchPhone(host, browser);
      await benchVisit(host, browser);
    } finally {
      await browser.close();
      await host.stop();
    }
  } finally {
    rmSync(folder, { recursive: true });
  }
}

const titleOf = (count: number) => `${count} 张卡片`;

async function fill(folder: string): Promise<void> {
  useDatabaseFolder(folder);
  getDatabase();
  for (const count of [SMALL, USUAL, LARGE, 1]) {
    const { nodes, edges } = generateMap(count, SLIDES);
    const title = titleOf(count);
    await importMindmaps([
      {
        mindmap: { title },
        nodes: nodes.map(({ parent_id, style, ...node }, index) => ({
          ...node,
          title: index === 0 ? title : node.title,
          parent: parent_id === null ? null : parent_id - 1,
        })),
        edges: edges.map((edge) => ({ source: edge.source_node_id - 1, target: edge.target_node_id - 1 })),
      },
    ]);
  }
  closeDatabase();
}

async function benchLargeMap(host: RunningHost, browser: Browser): Promise<void> {
  const line = await openLine(host.url);
  const page = await openList(host, browser, line.url, { width: 1400, height: 900 });
  const bare = await page.evaluate(drawBareCards, LARGE);
  const before = line.received();
  const otherCalls = watchCalls(host);
  const opened = await clickToPicture(page, titleOf(LARGE));
  const untilPicture = line.received() - before;
  await quiet(line.received);
  const longestCall = await otherCalls.end();

  console.log(`A map of ${LARGE} cards with decks, beside the same cards on a bare canvas`);
  show('click in the list → picture', opened, { bare, limit: CLICK_LIMIT });
  show('  while other calls wait for', longestCall);
  showOther('  over the line until then', `${(untilPicture / MB).toFixed(1)} MB`);
  show('the page stands still while the rest comes', await longestStill(page));

  const away = line.received();
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await quiet(line.received);
  showOther('over the line when one comes back to it', `${line.received() - away} bytes`);
  await page.context().close();
  await line.close();
}

async function benchPhone(host: RunningHost, browser: Browser): Promise<void> {
  const line = await openLine(host.url, SLOW_4G);
  const start = performance.now();
  const page = await openList(host, browser, line.url, { width: 390, height: 844 });
  const listed = performance.now() - start;
  const opened = await clickToPicture(page, titleOf(SMALL));
  console.log('A phone on slow 4G');
  show('address → list of maps', listed);
  show(`click → picture of a map of ${SMALL} cards`, opened);
  await page.context().close();
  await line.close();
}

/** Whoever comes back to a map on a phone: nothing of the page is there yet. */
async function benchVisit(host: RunningHost, browser: Browser): Promise<void> {
  const { id } = (await host.invoke('db:listMindmaps')).find((map) => map.title === titleOf(USUAL))!;
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [id], activeId: id });
  const bareCanvas = createServer((_, response) => response.end(BARE_PAGE)).listen(0, '127.0.0.1');
  await once(bareCanvas, 'listening');
  const bareUrl = `http://localhost:${(bareCanvas.address() as AddressInfo).port}`;
  const [line, bareLine] = [await openLine(host.url, WEAK_WIFI), await openLine(bareUrl, WEAK_WIFI)];
  const times: number[] = [];
  const bareTimes: number[] = [];
  for (let visit = 0; visit < VISITS; visit++) {
    times.push(await visitToPicture(browser, line.url, titleOf(USUAL)));
    bareTimes.push(await visitToPicture(browser, bareLine.url, BARE_TITLE));
  }
  console.log(`A phone with a quarter of this computer's speed, over 10 Mbit/s`);
  const bare = Math.min(...bareTimes);
  show(`address → picture of a map of ${USUAL} cards`, Math.min(...times), { bare, limit: COLD_LIMIT });
  await line.close();
  await bareLine.close();
  bareCanvas.close();
}

const VISITS = 7;
const BARE_TITLE = '节点 0 的标题';
const BARE_PAGE = `<!doctype html><meta charset="utf-8"><script>(${drawBareCards})(${USUAL}, 1)</script>`;

async function visitToPicture(browser: Browser, url: string, title: string): Promise<number> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true });
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.addInitScript(takeTimes);
  await page.addInitScript((first) => Object.assign(felt, { title: first }), title);
  await page.goto(url);
  await page.waitForFunction(() => felt.pictureAt > 0, null, { timeout: 120_000 });
  const pictureAt = await page.evaluate(() => felt.pictureAt);
  await context.close();
  return pictureAt;
}

interface Felt {
  clickedAt: number;
  /** What was clicked in the list, which the map's first card will say. */
  title: string | null;
  pictureAt: number;
  longestStill: number;
}

declare global {
  var felt: Felt;
}

/** Runs in the page before anything else: takes the times that its user feels. */
function takeTimes(): void {
  globalThis.felt = { clickedAt: 0, title: null, pictureAt: 0, longestStill: 0 };
  window.addEventListener(
    'click',
    ({ target }) => {
      Object.assign(felt, {
        clickedAt: performance.now(),
        title: (target as Element).textContent,
        pictureAt: 0,
      });
    },
    true,
  );
  const { fillText } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
    fillText.call(this, text, ...place);
    if (text !== felt.title) return;
    felt.title = null;
    requestAnimationFrame(() => Object.assign(felt, { pictureAt: performance.now(), longestStill: 0 }));
  };
  let last = performance.now();
  setInterval(() => {
    const now = performance.now();
    felt.longestStill = Math.max(felt.longestStill, now - last);
    last = now;
  }, 4);
}

/** Opens the list of maps, with the smallest one open, and has the page take its own times. */
async function openList(
  host: RunningHost,
  browser: Browser,
  url: string,
  viewport: { width: number; height: number },
): Promise<Page> {
  const { id } = (await host.invoke('db:listMindmaps')).find((map) => map.title === titleOf(1))!;
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [id], activeId: id });
  const page = await browser.newPage({ viewport });
  await page.addInitScript(takeTimes);
  await page.goto(url);
  await page.locator('canvas').waitFor({ timeout: 120_000 });
  await page.evaluate(() =>
    window.dispatchEvent(new CustomEvent('navigate-page', { detail: { page: 'list' } })),
  );
  await page.getByRole('button', { name: titleOf(SMALL), exact: true }).waitFor({ timeout: 120_000 });
  return page;
}

async function clickToPicture(page: Page, title: string): Promise<number> {
  await page.getByRole('button', { name: title, exact: true }).click();
  await page.waitForFunction(() => felt.pictureAt > 0, null, { timeout: 120_000 });
  return page.evaluate(() => felt.pictureAt - felt.clickedAt);
}

/** Since the last time that this was asked, or since the picture. */
const longestStill = (page: Page) =>
  page.evaluate(() => {
    const { longestStill } = felt;
    felt.longestStill = 0;
    return longestStill;
  });

/** Until nothing has come over the line for a second. */
async function quiet(received: () => number): Promise<void> {
  let before = -1;
  while (before !== received()) {
    before = received();
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
