/** The page with nothing but a canvas (`bench/canvas`), built and opened in the real browser. */
import { mkdtempSync, rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { Browser } from 'playwright-core';
import { build, type InlineConfig, preview } from 'vite';
import solid from 'vite-plugin-solid';
import { launchBrowser } from '../e2e/browser.ts';
import { useDatabaseFolder } from '../src/db/index.ts';
import { createMapOfTree } from '../src/db/maps/newMaps.ts';
import { CHANNEL_HANDLERS } from '../src/host/channels/table.ts';
import pageConfig from '../vite.page.config.ts';

const handlers: Record<string, (...args: never[]) => unknown> = {
  ...CHANNEL_HANDLERS,
  'bench:createMap': createMapOfTree,
};

/** The host's own channels, without the rest of the host. */
async function answerCall(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { channel, args } = JSON.parse(await text(request));
  response.end(JSON.stringify((await handlers[channel]!(...(args as never[]))) ?? null));
}

const config = (outDir: string): InlineConfig => ({
  configFile: false,
  root: 'bench/canvas',
  logLevel: 'error',
  css: pageConfig.css,
  plugins: [
    solid(),
    {
      name: 'host-channels',
      configurePreviewServer: ({ middlewares }) => void middlewares.use('/call', answerCall),
    },
  ],
  build: {
    outDir,
    target: 'es2022',
    chunkSizeWarningLimit: 3000,
  },
});

export async function openCanvasPage(): Promise<{ browser: Browser; url: string; close(): Promise<void> }> {
  const browser = await launchBrowser();
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-canvas-'));
  useDatabaseFolder(folder);
  const page = config(join(folder, 'page'));
  await build(page);
  const server = await preview({ ...page, preview: { host: '127.0.0.1', port: 0 } });
  return {
    browser,
    url: server.resolvedUrls!.local[0]!,
    async close() {
      await browser.close();
      await server.close();
      useDatabaseFolder(folder);
      rmSync(folder, { recursive: true });
    },
  };
}
