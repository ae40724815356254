/**
 * Another program, as one that makes a backup, may hold the database's file. Who has to write then waits beside all other
 * work, since a statement that waits for it by itself stops the whole host.
 */
import { setTimeout as pause } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { getDatabase } from './index.ts';

const LOOK_AGAIN_MS = 100;
const PATIENCE_MS = 15_000;

export function isHeldByOthers(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY');
}

/** Returns when writing is possible, or not in sight. */
export async function untilFree(): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  while (!canWrite() && Date.now() < end) await pause(LOOK_AGAIN_MS);
}

function canWrite(): boolean {
  try {
    getDatabase().exec('BEGIN IMMEDIATE; ROLLBACK');
    return true;
  } catch (error) {
    // Any other failure is told by the write itself.
    return !isHeldByOthers(error);
  }
}
