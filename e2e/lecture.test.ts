/** A card with two slides, played with the sound of the fake speech service. */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { fakeProvider } from '../fakes/modelProvider.ts';
import { type FakeSpeech, startSpeechServices } from '../fakes/speech.ts';
import { serializeDeck } from '../src/shared/deck.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import type { MindmapNode } from '../src/shared/records/mindmap.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let speech: FakeSpeech;
let host: RunningHost;
let browser: Browser;
let page: Page;
let card: MindmapNode;

const slide = (body: string, ...lines: [say: string, light: string][]) => ({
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
/** So long the animation is told that each sentence of the first slide takes. */
const STEP_S = 2;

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

const subtitle = () => page.locator('.playback-subtitle').innerText();
const dock = () => page.locator('.playback-dock');

/** Selects the only card of the map and presses its first button. */
async function play(): Promise<void> {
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

/** How much of the map is lit, in pixels. */
const litPixels = () =>
  page.locator('.editor-page canvas').evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    let count = 0;
    for (let at = 0; at < data.length; at += 4) {
      if (data[at]! > 230 && data[at + 1]! > 200 && data[at + 2]! < 190) count++;
    }
    return count;
  });

it('shows and speaks one sentence after the other', async () => {
  await page.addInitScript(() => {
    const moments: [string, number][] = [];
    Object.assign(window, { moments });
    for (const type of ['pointerdown', 'playing', 'ended']) {
      addEventListener(type, () => moments.push([type, performance.now()]), true);
    }
    let shown = '';
    setInterval(() => {
      const text = document.querySelector('.playback-subtitle')?.textContent ?? '';
      if (text && text !== shown) moments.push([text, performance.now()]);
      shown = text;
    }, 5);
  });
  await play();
  await eventually(async () => expect(await litPixels()).toBeGreaterThan(2000));
  await eventually(async () => expect(await dock().count()).toBe(0));

  const moments = await page.evaluate(() => (window as unknown as { moments: [string, number][] }).moments);
  const said = moments.filter(([what]) => what.endsWith('。'));
  expect(said.map(([what]) => what)).toEqual(['先看光反应。', '再看暗反应。', '合起来就是光合作用。']);
  const lastBefore = (what: string, time: number) =>
    moments.findLast((moment) => moment[0] === what && moment[1] <= time)![1];
  const [first, second] = said.map(([, time]) => time) as [number, number];
  expect(first - lastBefore('pointerdown', first)).toBeGreaterThan(1990);
  expect(second - lastBefore('ended', second)).toBeGreaterThan(310);
  expect(lastBefore('ended', second) - lastBefore('playing', second)).toBeGreaterThan(1000);
  expect(await litPixels()).toBeLessThan(50);
});

it('leaves every step to the user while speech is off', async () => {
  await host.invoke('tts:setConfig', { enabled: false });
  const asked = speech.requests.length;
  await play();
  await eventually(async () => expect(await subtitle()).toBe('先看光反应。'));
  await page.waitForTimeout(1000);
  await page.keyboard.press('.');
  expect(await subtitle()).toBe('再看暗反应。');

  await page.getByTitle('倍速').waitFor({ state: 'detached' });
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  await page.locator('textarea').press('.');
  expect([await page.locator('textarea').inputValue(), await subtitle()]).toEqual(['.', '再看暗反应。']);

  await page.locator('textarea').evaluate((field) => field.remove());
  await page.keyboard.press('.');
  expect(await subtitle()).toBe('合起来就是光合作用。');
  await page.keyboard.press('.');
  expect(await dock().count()).toBe(0);
  expect(speech.requests).toHaveLength(asked);
});

it('leaves the menu of the title bar within reach on a phone, where it covers the map', async () => {
  await host.invoke('tts:setConfig', { enabled: false });
  await play();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.locator('.playback-slides').waitFor();
  await page.getByLabel('展开菜单').click();
  await page.getByRole('button', { name: '目标', exact: true }).click();
  await page.getByRole('heading', { name: '目标', exact: true }).first().waitFor();
});

it('presses nothing with the tap that brings the bar back on a phone', async () => {
  const description = serializeDeck([slide('光反应', ['叶绿体里的色素吸收阳光，'.repeat(12), '光反应'])]);
  await host.invoke('db:updateNode', { id: card.id, description });
  await play();
  await page.setViewportSize({ width: 390, height: 844 });
  const pause = page.getByTitle('暂停讲解');
  const { x, y, width, height } = (await pause.boundingBox())!;
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2);
  await page.locator('.playback-bar-idle').waitFor();
  await tap();
  await page.locator('.playback-bar:not(.playback-bar-idle)').waitFor();
  expect(await pause.count()).toBe(1);
  await tap();
  await page.getByTitle('继续讲解').waitFor();
});

it.each(['click', 'drag'])('waits while the listener tries out a simulation with a %s', async (hand) => {
  const simulation = '<!DOCTYPE html><html><body><button>加光</button></body></html>';
  const said = '加一点光，看看水草放出多少气泡。';
  const steps = [{ say: said, simulation }, { say: '再看暗反应。' }];
  const description = serializeDeck([{ title: '动手', steps }]);
  await host.invoke('db:editNode', { id: card.id, description });
  await play();
  await page.locator('.playback-subtitle').waitFor();
  const button = page.frameLocator('.playback-sim-frame').getByText('加光');
  if (hand === 'click') await button.click();
  else await dragFinger((await button.boundingBox())!);
  await page.getByTitle('继续讲解').waitFor();
  await page.waitForTimeout(4000);
  expect(await subtitle()).toBe(said);
});

async function dragFinger({ x, y }: { x: number; y: number }): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  for (const [type, by] of [
    ['touchStart', 5],
    ['touchMove', 30],
    ['touchMove', 60],
  ] as const) {
    await devtools.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: x + by, y: y + 5 }] });
  }
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

it('falls silent while somebody dictates', async () => {
  const description = serializeDeck([slide('光反应', ['叶绿体里的色素吸收阳光，'.repeat(8), '光反应'])]);
  await host.invoke('db:updateNode', { id: card.id, description });
  await host.invoke('settings:saveProvider', fakeProvider({ url: 'http://127.0.0.1:9' }));
  await play();
  const isHeard = () => page.locator('audio').evaluate(({ paused }: HTMLAudioElement) => !paused);
  await eventually(async () => expect(await isHeard()).toBe(true));
  await page.mouse.click(600, 400, { button: 'right' });
  await page.getByRole('menuitem', { name: 'AI 纠错' }).click();
  const microphone = page.getByLabel('说一句');
  await microphone.click();
  await page.getByTitle('说完这一句').waitFor();
  expect(await isHeard()).toBe(false);
  await microphone.click();
  await eventually(async () => expect(await isHeard()).toBe(true));
});

it('leads the animation of a slide through the steps that are spoken', async () => {
  storeAnimation(`<script>
    times = [];
    __qo_duration = 60;
    __qo_setTime = (time) => times.push(time);
  </script>`);
  await host.invoke('settings:setSetting', 'playback_auto_play', false);
  await host.invoke('settings:setSetting', 'playback_rate', 1.5);
  await play();
  const times = () => {
    const frame = page.frames().find((each) => each !== page.mainFrame())!;
    return frame.evaluate(() => (window as unknown as { times: number[] }).times);
  };
  await eventually(async () => expect(await subtitle()).toBe('先看光反应。'));
  await eventually(async () => {
    const told = await times();
    await page.waitForTimeout(200);
    expect(await times()).toEqual(told);
    // Before the lecture it ran on its own, over and over.
    const led = told.slice(1 + told.findLastIndex((time, i) => time < (told[i - 1] ?? 0)));
    expect(led.length).toBeGreaterThan(10);
    expect(led.at(-1)).toBeGreaterThan(STEP_S - 0.03);
    expect(led.at(-1)).toBeLessThanOrEqual(STEP_S);
  });

  await page.getByTitle('关闭语音朗读').click();
  await page.keyboard.press('.');
  await eventually(async () => expect((await times()).at(-1)).toBe(2 * STEP_S));
});

it('says so when an animation cannot be led', async () => {
  storeAnimation('<script>__qo_setTime = () => {}</script>');
  // An animation has six seconds to report, and the lecture must not have left its slide by then.
  await host.invoke('settings:setSetting', 'playback_auto_play', false);
  await play();
  await page.getByText('这份动画放不进放映——点「重做动画」重做一次。').waitFor();
});

function storeAnimation(html: string): void {
  const db = new Database(join(host.dataFolder, 'quorvantile.db'));
  db.prepare('INSERT INTO slide_animations (node_id, slide_index, html, created_at) VALUES (?, 0, ?, 0)').run(
    card.id,
    html,
  );
  db.close();
}
