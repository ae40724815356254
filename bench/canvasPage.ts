/** The page with nothing but a canvas (`bench/canvas`), built and opened in the real browser. */
import { type Browser, chromium } from 'playwright-core';
import { build, type InlineConfig, preview } from 'vite';
import solid from 'vite-plugin-solid';
import { findBrowser } from '../src/host/shell/browserProgram.ts';

const config: InlineConfig = {
  configFile: false,
  root: 'bench/canvas',
  logLevel: 'error',
  plugins: [solid()],
  build: {
    outDir: '../../dist/bench-canvas',
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 3000,
  },
};

export async function openCanvasPage(): Promise<{ browser: Browser; url: string; close(): Promise<void> }> {
  await build(config);
  const server = await preview({ ...config, preview: { host: '127.0.0.1', port: 0 } });
  const browser = await chromium.launch({ executablePath: findBrowser()! });
  return {
    browser,
    url: server.resolvedUrls!.local[0]!,
    async close() {
      await browser.close();
      await server.close();
    },
  };
}
