import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setUserDataFolder } from '../base/paths.ts';
import { lockSingleInstance, releaseSingleInstance } from './singleInstance.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvantile-instance-'));
  setUserDataFolder(folder);
});
afterEach(() => {
  vi.restoreAllMocks();
  releaseSingleInstance();
  rmSync(folder, { recursive: true });
});

test('tells a folder that is in use from one that can not be locked', () => {
  expect(lockSingleInstance(() => {})).toBe(true);
  releaseSingleInstance();
  const other = new Database(join(folder, 'instance', 'lock')).exec('BEGIN EXCLUSIVE');
  expect(lockSingleInstance(() => {})).toBe(false);
  other.close();

  // What SQLite answers where the system knows no locks.
  vi.spyOn(Database.prototype, 'exec').mockImplementation(() => {
    throw Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
  });
  expect(() => lockSingleInstance(() => {})).toThrow('No file can be locked');
  expect(readdirSync(join(folder, 'instance')).sort()).toEqual(['address', 'lock', 'second-start']);
});
