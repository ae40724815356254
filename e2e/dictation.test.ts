/** A fake microphone speaks into the real page, and a fake speech service writes down what reaches it. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { fakeProvider } from '../fakes/modelProvider.ts';
import { type FakeSpeech, startSpeechServices } from '../fakes/speech.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { buildWav } from '../src/shared/wav.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let folder: string;
let speech: FakeSpeech;
let host: RunningHost;
let browser: Browser;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quorvantile-microphone-'));
  const microphone = join(folder, 'rising.wav');
  writeFileSync(microphone, risingSound());
  speech = await startSpeechServices();
  host = await startHost({ env: { QUORVANTILE_VOLCANO_SPEECH_URL: speech.url } });
  browser = await launchBrowser([
    '--use-fake-ui-for-media-stream',
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${microphone}%noloop`,
  ]);
  await host.invoke('tts:setConfig', { provider: 'volcano', volcano: { api_key: 'test' } });
  await host.invoke('settings:saveProvider', fakeProvider({ url: 'http://127.0.0.1:9' }));
  const map = await host.invoke('db:createMindmap', { title: '光合作用' });
  await host.invoke('db:createNode', { mindmap_id: map.id, title: map.title, node_type: 'root' });
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [map.id], activeId: map.id });
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await speech?.close();
  rmSync(folder, { recursive: true, force: true });
});

const SAMPLE_RATE = 48_000;
const FRAME_HEADER_BYTES = 8;
const LAST_FRAME = 0x22;

/** Grows louder all the time, so that a moment out of its place shows. */
function risingSound(seconds = 30): Uint8Array {
  const samples = Int16Array.from(
    { length: seconds * SAMPLE_RATE },
    (_, i) => (2000 + (i * 28_000) / (seconds * SAMPLE_RATE)) * Math.sin(i / 20),
  );
  return buildWav(new Uint8Array(samples.buffer), {
    sampleRate: SAMPLE_RATE,
    channels: 1,
    bitsPerSample: 16,
  });
}

/** A dialog that asks for a line of text. */
async function openQuestion(page: Page): Promise<void> {
  await page.goto(host.url);
  const { x, y, width, height } = (await page.locator('.editor-page canvas').boundingBox())!;
  const correct = page.getByRole('menuitem', { name: 'AI 纠错' });
  await eventually(async () => {
    await page.mouse.click(x + width / 2, y + height / 2, { button: 'right' });
    expect(await correct.isVisible()).toBe(true);
  });
  await correct.click();
}

/** Only once there is something to dictate into: the page itself may load at its usual speed. */
let isSlow = false;
/** Long enough for calls to overtake each other, if they could. */
const delay = () => new Promise((resolve) => setTimeout(resolve, isSlow ? Math.random() * 600 : 0));

async function slowConnection(page: Page): Promise<void> {
  await page.routeWebSocket('**/api/socket', (socket) => {
    const server = socket.connectToServer();
    let last: Promise<unknown> = Promise.resolve();
    socket.onMessage((message) => {
      last = last.then(delay).then(() => server.send(message));
    });
  });
}

async function slowRequests(page: Page): Promise<void> {
  await page.routeWebSocket('**/api/socket', (socket) => socket.close());
  await page.route('**/api/invoke', async (route) => {
    await delay();
    await route.continue();
  });
}

it.each([
  ['one connection', slowConnection],
  ['a request for each call', slowRequests],
])('brings speech whole and in order over %s, however long each call takes', async (_, slowDown) => {
  const page = await browser.newPage();
  isSlow = false;
  await slowDown(page);
  await openQuestion(page);
  isSlow = true;
  const button = page.getByLabel('说一句');
  const draft = page.locator('.prompt-dialog input');
  await button.click();
  await eventually(async () => expect(await draft.inputValue()).toMatch(/^.{12}/));
  await button.click();
  await page.getByTitle('说一句', { exact: true }).waitFor();
  expect(await draft.inputValue()).toMatch(/。$/);
  await page.close();

  const [, ...frames] = speech.recognitions.at(-1)!.frames;
  expect(frames.findIndex((frame) => frame[1] === LAST_FRAME)).toBe(frames.length - 1);
  // On a busy computer the microphone itself may fall silent for a moment.
  const peaks = frames.map(peakOf).filter((peak) => peak > 0);
  expect(peaks.length).toBeGreaterThan(3);
  expect(peaks).toEqual(peaks.toSorted((a, b) => a - b));
});

function peakOf(frame: Buffer): number {
  let peak = 0;
  for (let at = FRAME_HEADER_BYTES; at < frame.length; at += 2) peak = Math.max(peak, frame.readInt16LE(at));
  return peak;
}
