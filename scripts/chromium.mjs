import { existsSync } from 'node:fs';
import { run } from './run.mjs';

/** For the browser tests: on Debian as root, with a font for Chinese. */
export function installChromium() {
  if (!existsSync('/usr/bin/apt-get') || process.getuid() !== 0) {
    throw new Error('The browser tests need Chrome, Edge or Chromium. Please install one.');
  }
  console.log('Installing Chromium …');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], { env });
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'], { env });
}
