import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { browserShell } from './browserWindow.ts';
import type { PageServices } from './DesktopShell.ts';

const SPEAK = `printf '{}\\0' >&4; sleep 0.2`;

// The stand-in for the browser is a shell script.
it.skipIf(process.platform === 'win32').each([
  ['the user closes the window before its page is there', `${SPEAK}; exit 0`, 'closed'],
  ['the browser breaks off before that', `${SPEAK}; exit 1`, 'unavailable'],
  ['the browser hands over to another one and ends', 'exit 0', 'unavailable'],
])('when %s', async (_, script, outcome) => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-browser-'));
  const browser = join(folder, 'browser');
  writeFileSync(browser, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const shell = browserShell({
    browser,
    profileFolder: join(folder, 'profile'),
    devServerUrl: undefined,
    pageLogLevel: 'error',
    isDark: () => false,
  });
  const told = await new Promise((resolve) => {
    shell.createWindow({} as PageServices, {
      onClosed: () => resolve('closed'),
      onUnavailable: () => resolve('unavailable'),
    });
  });
  rmSync(folder, { recursive: true });
  expect(told).toBe(outcome);
});
