/** The one connection to the user's database. Repositories ask for it again in every operation and never close it. */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { log } from '../shared/log.ts';
import { seedFactoryAgents } from './factoryAgents.ts';
import { tableExists } from './migrations/catalogue.ts';
import { runMigrations } from './migrations/migrations.ts';
import { isPassing } from './passingFailure.ts';
import { SCHEMA_SQL } from './schema/schema.ts';
import { keepLog, putForeignLogAside } from './writeAheadLog.ts';

/** Whoever must wait longer for another program does so beside other work. */
export const BRIEF_WAIT = 'busy_timeout = 50';

/** The start waits for another program. Whoever opens the file again after that failed is told at once. */
const FIRST_WAIT_MS = 5000;

let folder: string | null = null;
let openingWait = FIRST_WAIT_MS;
let connection: Database.Database | null = null;
let lookAfterLog = () => {};
let ftsAvailable = false;

/** Closes an open connection; the next `getDatabase` opens the file of this folder. */
export function useDatabaseFolder(path: string): void {
  closeDatabase();
  ftsAvailable = false;
  openingWait = FIRST_WAIT_MS;
  folder = path;
}

export function closeDatabase(): void {
  connection?.close();
  connection = null;
}

/** Whether the full-text table of the knowledge base can be used. */
export function isFtsAvailable(): boolean {
  return ftsAvailable;
}

/** Its transactions would tell the pages of writes that may yet be undone: `storeTogether` is for what belongs together. */
export function getDatabase(): Omit<Database.Database, 'transaction'> {
  const database = connection ?? open();
  lookAfterLog();
  return database;
}

/** All rows that were written since it was opened. */
export function countWrites(): number {
  return (connection?.prepare('SELECT total_changes()').pluck().get() as number | undefined) ?? 0;
}

export function databaseFile(): string {
  if (folder === null) throw new Error('The database folder is not known yet');
  return join(folder, 'quorvantile.db');
}

function open(): Database.Database {
  const path = databaseFile();
  log.info('[DB] Opening database at:', path);
  putForeignLogAside(path);
  const database = new Database(path, { timeout: openingWait });
  tellFailedCommits(database);
  connection = database;
  let isNew = true;
  try {
    database.pragma('journal_mode = WAL');
    lookAfterLog = keepLog(database);
    database.pragma('foreign_keys = OFF');
    // A key that an earlier version left in the clear must not stay behind in the file when it is sealed.
    database.pragma('secure_delete = FAST');

    isNew = database.prepare('SELECT 1 FROM sqlite_master').get() === undefined;
    // A new file gets all or nothing: the disk may be full at any table.
    if (isNew) database.transaction(bringUpToDate)(database);
    else bringUpToDate(database);
  } catch (error) {
    // The host still works with what the schema has. Where it has nothing, or time will help, the next use begins anew.
    openingWait = 0;
    if (isNew || isPassing(error)) closeDatabase();
    throw error;
  } finally {
    // What the page was told is saved must still be there after a power cut. The steps above would only be done again.
    connection?.pragma('synchronous = FULL');
    connection?.pragma(BRIEF_WAIT);
  }
  log.info('[DB] Schema initialized, WAL mode enabled');
  return database;
}

/**
 * A statement gives the row that it RETURNs before it commits. `get` stops at that row, so a commit that a full disk
 * refuses then would look like a success.
 */
function tellFailedCommits(database: Database.Database): void {
  const prepare = database.prepare.bind(database);
  database.prepare = ((sql: string) => {
    const statement = prepare(sql);
    if (/\bRETURNING\b/i.test(sql)) statement.get = (...values) => statement.all(...values)[0];
    return statement;
  }) as typeof database.prepare;
}

function bringUpToDate(database: Database.Database): void {
  const hadLessons = tableExists(database, 'learning_lessons');
  database.exec(SCHEMA_SQL);
  runMigrations(database, {
    hadLessons,
    reportFts: (usable) => {
      ftsAvailable = usable;
    },
  });
  seedFactoryAgents(database);
}
