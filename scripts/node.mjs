/**
 * Imported before anything else: the program needs Node 22.13. On a computer with an older one, this fetches a newer for
 * the project alone, puts it where `npm` and `npx` look first, and runs the same command again in it.
 */
import { spawn } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { inTurn } from './inTurn.mjs';
import { npmInstall } from './npmInstall.mjs';

const isWindows = process.platform === 'win32';
const file = isWindows ? 'node.exe' : 'node';
const place = resolve('node_modules/.bin', file);
/** Here npm puts it; removed when it lies whole in its place. */
const fetched = 'node_modules/.node';

if (process.env.npm_lifecycle_event) endWithNpm();
if (process.versions.node.localeCompare('22.13', 'en', { numeric: true }) < 0) {
  const isFetched = () => existsSync(place) && !existsSync(fetched) && process.execPath !== place;
  if (!isFetched()) await inTurn(() => isFetched() || fetchNode());
  const newer = spawn(place, process.argv.slice(1), { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => newer.kill(signal));
  process.exit(await new Promise((done) => newer.on('exit', (code) => done(code ?? 1))));
}

/** Whoever ends npm ends its shell with it, which says nothing to the command that it has started. */
function endWithNpm() {
  const shell = process.ppid;
  const look = () => process.ppid !== shell && process.kill(process.pid, 'SIGTERM');
  setInterval(look, 500).unref();
}

async function fetchNode() {
  console.log(`Fetching Node 22, since this computer has ${process.versions.node} …`);
  rmSync(fetched, { recursive: true, force: true, maxRetries: 10 });
  const system = `${isWindows ? 'win' : process.platform}-${process.arch}`;
  const name = system === 'darwin-arm64' ? `node-bin-${system}` : `node-${system}`;
  await npmInstall('--prefix', fetched, '--no-save', `${name}@22`);
  mkdirSync('node_modules/.bin', { recursive: true });
  copyFileSync(`${fetched}/node_modules/${name}/bin/${file}`, place);
  rmSync(fetched, { recursive: true, maxRetries: 10 });
}
