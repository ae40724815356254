/**
 * Another program, as one that makes a backup, may hold the database's file. Who has to write then waits beside all other
 * work, since a statement that waits for it by itself stops the whole host.
 */
import { setImmediate as letOthersIn, setTimeout as pause } from 'node:timers/promises';
import { BRIEF_WAIT, getDatabase } from './index.ts';
import { isHeldByOthers } from './passingFailure.ts';

const LOOK_AGAIN_MS = 100;
const PATIENCE_MS = 15_000;

/** The next one, for all who wait. */
let look: Promise<boolean> | null = null;

/** Returns when writing is possible, or not in sight. */
export async function untilFree(patience = PATIENCE_MS): Promise<void> {
  const end = Date.now() + patience;
  let isFree = canWrite();
  while (!isFree && Date.now() < end) {
    look ??= pause(LOOK_AGAIN_MS).then(() => {
      look = null;
      return canWrite();
    });
    isFree = await look;
  }
}

/** Before each portion of long work other calls get their turn, and other programs that hold the file. */
export async function untilOurTurn(): Promise<void> {
  await letOthersIn();
  await untilFree();
}

/** While it is false, no statement waits by itself any more. */
function canWrite(): boolean {
  const database = getDatabase();
  try {
    database.exec('BEGIN IMMEDIATE; ROLLBACK');
    database.pragma(BRIEF_WAIT);
    return true;
  } catch (error) {
    // Any other failure is told by the write itself.
    if (!isHeldByOthers(error)) return true;
    database.pragma('busy_timeout = 0');
    return false;
  }
}
