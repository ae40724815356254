/**
 * The latest writes lie in a log beside the database's file. After a crash SQLite brings them into whatever file has the
 * name then, also into an older copy that somebody has put there, which that destroys. So file and log have marks: a log
 * begins with the mark that its file has, and before the file takes the log over, its mark is raised by one.
 */
import { closeSync, openSync, readSync, renameSync, statSync } from 'node:fs';
import type { Database } from 'better-sqlite3';
import { log } from '../shared/log.ts';

/** SQLite keeps this number for the program, in the head of the first page. */
const MARK = 'user_version';
const MARK_AT = 60;
/** Behind the heads of the log and of its first page. */
const FIRST_PAGE_NUMBER_AT = 32;
const FIRST_PAGE_AT = 56;

/** Bytes. SQLite would by itself take the log over at this length, and begin the next one without a mark. */
const LONG_LOG = 4_000_000;

const logOf = (file: string) => `${file}-wal`;

/** To be called before the file is opened. */
export function putForeignLogAside(file: string): void {
  const mark = markOfLog(file);
  const present = readNumber(file, MARK_AT);
  if (mark === null || present === mark || present === mark + 1) return;
  const aside = `${logOf(file)}-${Date.now()}`;
  renameSync(logOf(file), aside);
  log.warn('[DB] The database is not the one that was in use last; its unfinished log was put aside:', aside);
}

/**
 * Every start raises the mark, so that each copy of the file from before is known as one. What this returns is called
 * whenever the database is used: a log that has grown long is taken over when the work at hand is done.
 */
export function keepLog(database: Database): () => void {
  const file = database.name;
  let longAt = 0;
  let isLookedAfter = false;
  const renew = () => {
    try {
      renewLog(database);
    } catch (error) {
      log.warn('[DB] The log of the latest writes could not be taken over yet:', error);
    }
    longAt = sizeOfLog(file) + LONG_LOG;
  };
  database.pragma('wal_autocheckpoint = 0');
  // So that its length tells what is in it.
  database.pragma('journal_size_limit = 0');
  renew();
  return () => {
    if (isLookedAfter) return;
    isLookedAfter = true;
    setImmediate(() => {
      isLookedAfter = false;
      if (database.open && sizeOfLog(file) > longAt) renew();
    }).unref();
  };
}

function renewLog(database: Database): void {
  // Where there is no log yet, it begins with the mark of its file.
  setMark(database, readMark(database));
  const next = (markOfLog(database.name) ?? readMark(database)) + 1;
  setMark(database, next);
  database.pragma('wal_checkpoint(PASSIVE)');
  // The first write after a log was taken over begins the next one. Where a reader still needs it, it just grows longer.
  setMark(database, next);
}

const readMark = (database: Database) => database.pragma(MARK, { simple: true }) as number;
const setMark = (database: Database, mark: number) => database.pragma(`${MARK} = ${mark}`);

/** Null when there is no log, or another program has begun it. */
function markOfLog(file: string): number | null {
  return readNumber(logOf(file), FIRST_PAGE_NUMBER_AT) === 1
    ? readNumber(logOf(file), FIRST_PAGE_AT + MARK_AT)
    : null;
}

function readNumber(path: string, position: number): number | null {
  const bytes = Buffer.alloc(4);
  try {
    const file = openSync(path, 'r');
    const length = readSync(file, bytes, 0, bytes.length, position);
    closeSync(file);
    return length === bytes.length ? bytes.readInt32BE() : null;
  } catch {
    return null;
  }
}

function sizeOfLog(file: string): number {
  return statSync(logOf(file), { throwIfNoEntry: false })?.size ?? 0;
}
