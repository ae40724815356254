import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../src/host/shell/browserProgram.ts';

/** The browser of this computer, without a window. On a busy computer one of many may never answer. */
export async function launchBrowser(args: string[] = []): Promise<Browser> {
  const options = { executablePath: findBrowser()!, args, timeout: 20_000 };
  return chromium.launch(options).catch(() => chromium.launch(options));
}
