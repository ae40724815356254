import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';

const LOCK = 'dist/preparing';

/** Commands that are started at the same moment, such as `npm start` and `npm run fakes`, prepare the program in turn. */
export function inTurn(prepare) {
  mkdirSync('dist', { recursive: true });
  const clock = new Int32Array(new SharedArrayBuffer(4));
  while (!takeLock()) Atomics.wait(clock, 0, 0, 200);
  try {
    return prepare();
  } finally {
    rmSync(LOCK, { force: true });
  }
}

function takeLock() {
  try {
    writeFileSync(LOCK, String(process.pid), { flag: 'wx' });
    return true;
  } catch (error) {
    if (error.code !== 'EEXIST') throw error;
    if (!isHeld()) rmSync(LOCK, { force: true });
    return false;
  }
}

/** Whoever holds it may have been killed. */
function isHeld() {
  try {
    process.kill(Number(readFileSync(LOCK, 'utf8')), 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
}
