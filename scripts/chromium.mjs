import { existsSync } from 'node:fs';
import { run } from './run.mjs';

/** For the browser tests, where that is possible: on Debian as root, with a font for Chinese. */
export function installChromium() {
  if (!existsSync('/usr/bin/apt-get') || process.getuid() !== 0) return;
  console.log('Installing Chromium …');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  try {
    run('apt-get', ['update', '-qq'], { env });
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'], {
      env,
    });
  } catch (error) {
    console.error(error.message);
  }
}
