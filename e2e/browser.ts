import { type Browser, chromium } from 'playwright-core';
import { vi } from 'vitest';
import { findBrowser } from '../src/host/shell/browserProgram.ts';

/** The browser of this computer, without a window. */
export function launchBrowser(): Promise<Browser> {
  return chromium.launch({ executablePath: findBrowser()! });
}

/** Asks again until the page has got there; a busy computer takes its time. */
export function eventually<T>(check: () => Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 20_000, interval: 100 });
}
