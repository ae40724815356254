import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

const LOCK = 'dist/preparing';
/** After a power failure, some other program may have the number of the one that held the lock. */
const LONGEST_HOLD_MS = 15 * 60 * 1000;

/** Commands that are started at the same moment, such as `npm start` and `npm run fakes`, prepare the program in turn. */
export async function inTurn(prepare) {
  mkdirSync('dist', { recursive: true });
  for (let tries = 1; !takeLock(); tries++) {
    if (tries === 5) console.log('Another command is preparing the program; waiting for it …');
    await sleep(200);
  }
  process.on('exit', release);
  try {
    return await prepare();
  } catch (error) {
    console.error(`\n${error.message}`);
    process.exit(1);
  } finally {
    process.off('exit', release);
    release();
  }
}

function takeLock() {
  try {
    writeFileSync(LOCK, String(process.pid), { flag: 'wx' });
    return true;
  } catch (error) {
    if (error.code !== 'EEXIST') throw error;
    if (isHeld()) return false;
    release();
    return takeLock();
  }
}

function release() {
  rmSync(LOCK, { force: true });
}

/** Whoever holds it may have been killed. */
function isHeld() {
  try {
    process.kill(Number(readFileSync(LOCK, 'utf8')), 0);
    return Date.now() - statSync(LOCK).mtimeMs < LONGEST_HOLD_MS;
  } catch (error) {
    return error.code === 'EPERM';
  }
}
