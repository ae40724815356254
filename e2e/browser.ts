import { type Browser, chromium, type Page } from 'playwright-core';
import { findBrowser } from '../src/host/shell/browserProgram.ts';

/** The browser of this computer, without a window. On a busy computer one of many may never answer. */
export async function launchBrowser(args: string[] = []): Promise<Browser> {
  const options = { executablePath: requireBrowser(), args, timeout: 20_000 };
  return chromium.launch(options).catch(() => chromium.launch(options));
}

/** Its path. Without one, the tests that need it fail together with one sentence. */
export function requireBrowser(): string {
  const browser = findBrowser();
  if (browser) return browser;
  const error = new Error('These tests need Chrome, Edge or Chromium. Please install one.');
  // Where it was thrown would be told for each of them.
  error.stack = error.message;
  throw error;
}

/** Puts fingers on a page, each at its place, or moves or lifts them; `wait` lets them rest. */
export async function fingersOn(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  /** In seconds. By the clock a finger would rest on a busy computer. */
  let time = Date.now() / 1000;
  const wait = (ms: number) => {
    time += ms / 1000;
  };
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    ...points: [number, number][]
  ) => {
    wait(10);
    const touchPoints = points.map(([x, y], id) => ({ x, y, id }));
    return devtools.send('Input.dispatchTouchEvent', { type, timestamp: time, touchPoints });
  };
  return { touch, wait };
}
