import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { databaseFile } from './index.ts';
import { isDiskFull, isHeldByOthers, isPassing } from './passingFailure.ts';

/** The database's own ways to say that its file, or the disk below it, can't be read. */
const UNREADABLE = /^SQLITE_(CORRUPT|NOTADB|IOERR|CANTOPEN)/;

/**
 * A failure in words for the user, who must learn where the data lies when the program can't read or keep it; others stay.
 */
export function explainStorageFailure(error: unknown): unknown {
  if (isDiskFull(error)) {
    return new Error(`磁盘满了，这一步没有存下来。请在 ${dataFolder()} 所在的磁盘上腾出空间，再试一次。`);
  }
  if (isHeldByOthers(error)) {
    return new Error('另一个程序正占着数据文件，这一步没有存下来。等它结束（比如备份或同步），再试一次。');
  }
  if (!(error instanceof Database.SqliteError) || !UNREADABLE.test(error.code)) return error;
  return new Error(
    `数据库文件坏了或读不到（${error.message}）。数据都在文件夹 ${dataFolder()} 里，请先整个复制一份留底。`,
  );
}

/** For work that tells of its failure itself. */
export function failureMessage(error: unknown): string {
  return errorMessage(explainStorageFailure(error));
}

const AGAIN_MS = 10_000;

/**
 * Writes down how work has ended, where need be as soon as the disk has room again or another program lets go of the
 * database. Until then the work would seem to go on.
 */
export function noteEnd(write: () => void): void {
  try {
    write();
  } catch (error) {
    log.error('[DB] The end of a piece of work could not be written down:', error);
    if (isPassing(error)) setTimeout(noteEnd, AGAIN_MS, write).unref();
  }
}

const dataFolder = () => dirname(databaseFile());
