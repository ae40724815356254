import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { afterEach, beforeEach } from 'vitest';
import { getDatabase, useDatabaseFolder } from './index.ts';

/** Gives every test of the file a database of its own, not opened yet; returns where its file will be. */
export function useTemporaryDatabase(): () => string {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'quorvantile-db-'));
    useDatabaseFolder(folder);
  });
  afterEach(() => {
    useDatabaseFolder(folder);
    rmSync(folder, { recursive: true });
  });
  return () => join(folder, 'quorvantile.db');
}

/** Closes the database and opens the same file again, as a new start of the program does. */
export function reopenDatabase(): void {
  useDatabaseFolder(dirname(getDatabase().name));
  getDatabase();
}

/** Every row of every table, to see what an operation changed. */
export function dumpDatabase(database: Pick<Database, 'prepare'> = getDatabase()): Record<string, unknown[]> {
  const tables = database
    .prepare(`SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name`)
    .pluck()
    .all();
  return Object.fromEntries(
    (tables as string[]).map((name) => [name, database.prepare(`SELECT * FROM ${name}`).all()]),
  );
}
