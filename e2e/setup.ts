import { buildOutdated } from '../scripts/build.mjs';
import { installChromium } from '../scripts/chromium.mjs';
import { findBrowser } from '../src/host/shell/browserProgram.ts';

/** Once before all tests that run the program. */
export async function setup(): Promise<void> {
  if (!findBrowser()) installChromium();
  await buildOutdated();
}
