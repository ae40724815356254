import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { run } from './run.mjs';

const COMMANDS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

/** The browser tests need a Chromium on PATH; on Debian as root it is installed, with a font for Chinese. */
export function ensureChromium() {
  const folders = process.env.PATH.split(delimiter);
  if (COMMANDS.some((command) => folders.some((folder) => existsSync(join(folder, command))))) return;
  if (!existsSync('/usr/bin/apt-get') || process.getuid() !== 0) {
    throw new Error('The browser tests need Chromium or Chrome on PATH. Please install one.');
  }
  console.log('Installing Chromium …');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], { env });
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'], { env });
}
