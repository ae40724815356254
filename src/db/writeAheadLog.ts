/**
 * The latest writes lie in a log beside the database's file. After a crash SQLite brings them into whatever file has the
 * name then, also into an older copy that somebody has put there, or into one from another computer, which that destroys.
 * So every log begins with the mark that its file has, and with the one that the file gets when it takes the log over.
 */
import { randomInt } from 'node:crypto';
import { closeSync, openSync, readSync, renameSync, statSync } from 'node:fs';
import type { Database } from 'better-sqlite3';
import { log } from '../shared/log.ts';

/** Where two numbers stand in the first page that SQLite keeps for the program: `user_version` and `application_id`. */
const MARK_AT = 60;
const NEXT_MARK_AT = 68;
/** Behind the heads of the log and of its first page. */
const FIRST_PAGE_NUMBER_AT = 32;
const FIRST_PAGE_AT = 56;

/** Bytes. SQLite would by itself take the log over at this length, and begin the next one without a mark. */
const LONG_LOG = 4_000_000;

const logOf = (file: string) => `${file}-wal`;

/** To be called before the file is opened. */
export function putForeignLogAside(file: string): void {
  const marks = marksOfLog(file);
  if (!marks || marks.includes(readNumber(file, MARK_AT))) return;
  const aside = `${logOf(file)}-${Date.now()}`;
  renameSync(logOf(file), aside);
  log.warn('[DB] The database is not the one that was in use last; its unfinished log was put aside:', aside);
}

/**
 * Every start gives the file a new mark, so that each copy from before is known as one. What this returns is called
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
  // Where there is no log yet.
  beginLog(database);
  const next = marksOfLog(database.name)?.[1] ?? newMark();
  database.pragma(`user_version = ${next}`);
  database.pragma('wal_checkpoint(PASSIVE)');
  beginLog(database);
}

/** The first write after a log was taken over begins the next one. Where a reader still needs it, it just grows longer. */
const beginLog = (database: Database) => database.pragma(`application_id = ${newMark()}`);
const newMark = () => randomInt(2 ** 31);

/** Null when there is no log, or another program has begun it. */
function marksOfLog(file: string): (number | null)[] | null {
  const path = logOf(file);
  if (readNumber(path, FIRST_PAGE_NUMBER_AT) !== 1) return null;
  return [MARK_AT, NEXT_MARK_AT].map((position) => readNumber(path, FIRST_PAGE_AT + position));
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
