/** A card with two slides, played with the sound of the fake speech service. */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect } from 'vitest';
import { type FakeSpeech, startSpeechServices } from '../fakes/speech.ts';
import { serializeDeck } from '../src/shared/deck.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import type { MindmapNode } from '../src/shared/records/mindmap.ts';
import { fingersOn, launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

export let speech: FakeSpeech;
export let host: RunningHost;
export let page: Page;
export let card: MindmapNode;

export const slide = (body: string, ...lines: [say: string, light: string][]) => ({
  body,
  steps: lines.map(([say, light]) => ({ say, light })),
});
const DECK = serializeDeck([
  slide(
    '- 光反应放出氧气\n- 暗反应做成糖类',
    ['先看光反应。', '光反应放出氧气'],
    ['再看暗反应。', '暗反应做成糖类'],
  ),
  slide('最后看全程', ['合起来就是光合作用。', '最后看全程']),
]);

/** Gives every test of the file a map of its own with the card, and a page that shows it. */
export function useLecture(): void {
  let browser: Browser;

  beforeAll(async () => {
    speech = await startSpeechServices();
    host = await startHost({ env: { QUORVANTILE_DASHSCOPE_URL: speech.url } });
    browser = await launchBrowser(['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream']);
  });
  afterAll(async () => {
    await browser?.close();
    await host?.stop();
    await speech?.close();
  });

  beforeEach(async () => {
    await host.invoke('tts:setConfig', { provider: 'dashscope', enabled: true, dashscope: { api_key: 'x' } });
    for (const [key, value] of Object.entries({ playback_rate: 1, playback_auto_play: true })) {
      await host.invoke('settings:setSetting', key, value);
    }
    const map = await host.invoke('db:createMindmap', { title: '光合作用' });
    const root = { mindmap_id: map.id, title: map.title, node_type: 'root', description: DECK } as const;
    card = await host.invoke('db:createNode', root);
    await host.invoke('settings:setSetting', 'open_workspaces', { ids: [map.id], activeId: map.id });
    page = await browser.newPage({ viewport: { width: 1200, height: 800 }, hasTouch: true });
    return () => page.close();
  });
}

export const subtitle = () => page.locator('.playback-subtitle').innerText();
export const dock = () => page.locator('.playback-dock');

/** Selects the only card of the map and presses its first button. */
export async function play(): Promise<void> {
  await page.goto(host.url);
  const canvas = page.locator('.editor-page canvas');
  const { x, y, width, height } = (await canvas.boundingBox())!;
  await eventually(async () => {
    await page.mouse.click(x + width / 2, y + height / 2);
    const button = await canvas.evaluate(findPlayButton);
    expect(button).not.toBeNull();
    await page.waitForTimeout(400);
    expect(await canvas.evaluate(findPlayButton)).toEqual(button);
    await page.mouse.click(x + button!.x, y + button!.y);
    await dock().waitFor({ timeout: 2000 });
  });
}

/** Draws a finger over the page without a rest. */
export async function swipe([x, y]: [number, number], [toX, toY]: [number, number]): Promise<void> {
  const { touch } = await fingersOn(page);
  await touch('touchStart', [x, y]);
  for (const part of [0.25, 0.5, 0.75, 1])
    await touch('touchMove', [x + part * (toX - x), y + part * (toY - y)]);
  await touch('touchEnd');
}

/** The first wide stretch in the colour of the button that plays the whole card. */
function findPlayButton(canvas: HTMLCanvasElement) {
  const { width, height } = canvas;
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
  for (let y = 0, run = 0; y < height; y++, run = 0) {
    for (let x = 0; x < width; x++) {
      const at = 4 * (y * width + x);
      run = data[at] === 139 && data[at + 1] === 92 && data[at + 2] === 246 ? run + 1 : 0;
      if (run === 40) return { x: x - 20, y: y + 8 };
    }
  }
  return null;
}
