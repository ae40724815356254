import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';

const isWindows = process.platform === 'win32';
const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'];

/** Ends with us: left to itself after Ctrl+C, npm takes its work back for a minute, under the hands of the next start. */
export async function npmInstall(...args) {
  const npm = spawn('npm', ['install', ...args], { stdio: 'inherit', shell: isWindows });
  const end = () => {
    if (isWindows) spawnSync('taskkill', ['/pid', String(npm.pid), '/t', '/f']);
    else npm.kill('SIGKILL');
    process.exit(1);
  };
  for (const signal of SIGNALS) process.on(signal, end);
  const [code] = await once(npm, 'exit');
  for (const signal of SIGNALS) process.off(signal, end);
  if (code !== 0) throw new Error('npm could not install what the program needs. Is this computer online?');
}
