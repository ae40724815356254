import { copyFileSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test } from 'vitest';
import { getDatabase } from './index.ts';
import { reopenDatabase, useTemporaryDatabase } from './temporaryDatabase.fixture.ts';
import { keepLog, putForeignLogAside } from './writeAheadLog.ts';

const databaseFile = useTemporaryDatabase();

const ROW = 'x'.repeat(50_000);

/** Rows, one turn of the host after another. */
async function write(count: number): Promise<void> {
  for (let written = 0; written < count; written++) {
    getDatabase().prepare('INSERT INTO app_settings (key, value) VALUES (?, ?)').run(`${Math.random()}`, ROW);
    await nextTurn();
  }
}

const countRows = (database = getDatabase()) =>
  database.prepare('SELECT COUNT(*) FROM app_settings').pluck().get() as number;

/** A folder in which a crash leaves the present log beside this file. */
function crashBeside(file: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-crash-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const copy = join(folder, 'quorvantile.db');
  copyFileSync(file, copy);
  copyFileSync(`${databaseFile()}-wal`, `${copy}-wal`);
  return copy;
}

/** As the next start finds it. */
function countAfterStart(file: string): number {
  putForeignLogAside(file);
  const database = new Database(file);
  expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
  const count = countRows(database);
  database.close();
  return count;
}

test('every write is there after a crash, however long the log has grown', async () => {
  await write(1);
  for (let turn = 0; turn < 12; turn++) {
    const copy = crashBeside(databaseFile());
    expect(countAfterStart(copy)).toBe(countRows());
    expect(readdirSync(dirname(copy))).toEqual(['quorvantile.db']);
    await write(23);
  }
});

test('an older copy of the file stays as it was beside a later log', async () => {
  await write(30);
  const before = countRows();
  reopenDatabase();
  const copy = `${databaseFile()}.yesterday`;
  copyFileSync(databaseFile(), copy);
  reopenDatabase();
  await write(10);

  const restored = crashBeside(copy);
  expect(countAfterStart(restored)).toBe(before);
  expect(readdirSync(dirname(restored))).toEqual(['quorvantile.db', expect.stringMatching(/-wal-\d+$/)]);
});

test('a file that has gone its own way on another computer stays as it was beside the log of this one', async () => {
  await write(30);
  reopenDatabase();
  const elsewhere = `${databaseFile()}.elsewhere`;
  copyFileSync(databaseFile(), elsewhere);
  await write(10);

  const database = new Database(elsewhere);
  keepLog(database);
  database.prepare('DELETE FROM app_settings WHERE value = ?').run(ROW);
  database.close();
  expect(countAfterStart(crashBeside(elsewhere))).toBe(countAfterStart(elsewhere));
});

test('a copy that was made while the program ran is whole beside any later log', async () => {
  await write(100);
  const copy = `${databaseFile()}.earlier`;
  copyFileSync(databaseFile(), copy);
  const before = countAfterStart(copy);
  for (let turn = 0; turn < 8; turn++) {
    expect([before, countRows()]).toContain(countAfterStart(crashBeside(copy)));
    await write(29);
  }
  expect(existsSync(`${databaseFile()}-wal`)).toBe(true);
});
