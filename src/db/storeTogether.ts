import type { Database } from 'better-sqlite3';
import { tellAfterwards } from '../base/events.ts';
import { getDatabase } from './index.ts';

/** Writes that belong together, of several tables too: all are stored or none, and the pages hear of them afterwards. */
export function storeTogether<Result>(write: () => Result): Result {
  const database = getDatabase() as Database;
  return tellAfterwards(() => database.transaction(write)());
}
