import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { browserShell } from '../src/host/shell/browserWindow.ts';
import type { PageServices, ShellWindow } from '../src/host/shell/DesktopShell.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { requireBrowser } from './browser.ts';

// The browser is started by a shell script.
const it = test.skipIf(process.platform === 'win32');

const SCRIPT = `
  import '/src/bridge/install.ts';
  const report = (...args) => desktopAPI.db.getMindmap(args);
  const { settings, images } = desktopAPI;

  desktopAPI.onReviewChanged((payload) => report('event', payload));
  await report('bytes', [...(await images.savePasted(new Uint8Array([0, 255, 7]), '图'))]);
  await report('long', (await settings.getSetting('long')).length);
  await settings.getSetting('broken').catch((error) => report('failure', error.message));

  const picture = new Image();
  picture.src = 'app-image://local/a%20b.svg#4x2';
  await picture.decode();
  new OffscreenCanvas(1, 1).getContext('2d').drawImage(picture, 0, 0);
  await report('picture', picture.naturalWidth);
  await report('microphone', (await navigator.permissions.query({ name: 'microphone' })).state);
  await report('location', (await navigator.permissions.query({ name: 'geolocation' })).state);

  for (const link of document.links) link.click();
  open('http://opened.example/');
  location = 'http://moved.example/';
  setTimeout(() => report('still here', location.href), 1500);
`;
const PAGE = `<!doctype html><a href="http://link.example/?a=1&b=$(x)"></a><a href="mailto:a@b.example"></a>
  <a target="_blank" href="https://blank.example/"></a>
  <iframe sandbox="allow-scripts allow-same-origin" srcdoc="<script>
    const call = { id: 1, channel: 'db:getMindmap', args: [['from the frame']] };
    globalThis.quorvantileToHost?.(JSON.stringify(call));
    location = 'http://frame.example/';
  </script>"></iframe>
  <script type="module" src="/script.js"></script>`;
const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="2"><rect width="4" height="2" fill="red"/></svg>';

let folder: string;
let window: ShellWindow;
const reports = new Map<unknown, unknown[]>();
const onClosed = vi.fn();
const onUnavailable = vi.fn();

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quorvantile-window-'));
  // The real browser without a display, and a starter that only writes down what it should open.
  const program = (name: string, script: string) => {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, name), 0o755);
    return join(folder, name);
  };
  const browser = program(
    'browser',
    `exec '${requireBrowser()}' --headless=new --disable-popup-blocking "$@"`,
  );
  program('xdg-open', `echo "$1" >> '${folder}/opened'`);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);

  const script = await bundle();
  const services: PageServices = {
    handlers: {
      'image:savePasted': (bytes: Uint8Array, type: string) => [...bytes, type],
      'settings:getSetting': (key: string) => {
        if (key !== 'long') throw new Error('不行');
        return '长'.repeat(300_000);
      },
      'db:getMindmap': ([name, ...values]: unknown[]) => {
        reports.set(name, values);
      },
    },
    receive: () => {},
    readPageFile: async (pathname) =>
      pathname === '/script.js'
        ? { status: 200, body: script, contentType: 'text/javascript' }
        : { status: 200, body: PAGE, contentType: 'text/html' },
    readImage: async (url) => ({
      status: 200,
      body: url.includes('a%20b') ? PICTURE : '',
      contentType: 'image/svg+xml',
    }),
  };
  const shell = browserShell({
    browser,
    profileFolder: join(folder, 'profile'),
    devServerUrl: undefined,
    pageLogLevel: 'error',
    isDark: () => true,
  });
  window = shell.createWindow(services, { onClosed, onUnavailable })!;
  await eventually(() => expect(reports.has('still here') || onUnavailable.mock.calls.length > 0).toBe(true));
});
afterAll(async () => {
  await window?.close();
  rmSync(folder, { recursive: true, force: true });
  vi.unstubAllEnvs();
});

async function bundle(): Promise<string> {
  const entry = 'virtual-entry.js';
  const result = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      {
        name: 'entry',
        resolveId: (id) => (id === entry ? id : null),
        load: (id) => (id === entry ? SCRIPT : null),
      },
    ],
    build: { write: false, target: 'es2022', rolldownOptions: { input: entry } },
  });
  const { output } = [result].flat()[0] as { output: { code: string }[] };
  return output[0]!.code;
}

it('carries calls, bytes, failures and pictures between the page and the host', () => {
  expect(reports.get('bytes')).toEqual([[0, 255, 7, '图']]);
  expect(reports.get('long')).toEqual([300_000]);
  expect(reports.get('failure')).toEqual(['不行']);
  expect(reports.get('picture')).toEqual([4]);
});

it('grants the page the microphone and nothing that it has no use for', () => {
  expect(reports.get('microphone')).toEqual(['granted']);
  expect(reports.get('location')).toEqual(['denied']);
});

it('shows no page but its own, and gives web links to the system', () => {
  expect(reports.get('still here')).toEqual(['http://quorvantile.localhost/']);
  const opened = readFileSync(join(folder, 'opened'), 'utf8').trim().split('\n').sort();
  expect(opened).toEqual([
    'http://link.example/?a=1&b=$(x)',
    'http://moved.example/',
    'http://opened.example/',
    'https://blank.example/',
  ]);
});

it('takes no calls from a frame inside the page', () => {
  expect(reports.has('from the frame')).toBe(false);
});

it('sends events, obeys the window commands, and ends with its browser', async () => {
  window.send('review:changed', { card_id: 7, rating: 3 });
  await eventually(() => expect(reports.has('event')).toBe(true));
  expect(reports.get('event')).toEqual([{ card_id: 7, rating: 3 }]);

  window.maximize();
  await eventually(async () => expect(await window.isMaximized()).toBe(true));
  window.unmaximize();
  await eventually(async () => expect(await window.isMaximized()).toBe(false));
  expect(await window.isFullScreen()).toBe(false);

  expect(existsSync(join(folder, 'profile', 'SingletonLock'))).toBe(false);
  await window.close();
  expect(onClosed).toHaveBeenCalledTimes(1);
  expect(window.isDestroyed()).toBe(true);
});
