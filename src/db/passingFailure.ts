/** Failures that pass by themselves: the same write succeeds once there is room, or the other program is done. */
import Database from 'better-sqlite3';

/** The database's words, also at its opening, and that of the system when it writes a picture or an upload. */
const FULL = ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC'];

export function isDiskFull(error: unknown): boolean {
  return FULL.includes((error as { code?: string } | null)?.code ?? '');
}

/** Another program, as one that makes a backup, has the database's file. */
export function isHeldByOthers(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY');
}

export const isPassing = (error: unknown): boolean => isDiskFull(error) || isHeldByOthers(error);
