/**
 * One host for each data folder, since two would disturb each other's work in the database. The lock is one that the
 * operating system takes back when a process ends, however it ends, so none can be left behind.
 */
import { readFileSync, rmSync, watch, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { userDataDir, userDataPath } from '../base/paths.ts';

/** Held for the whole life of the process: the lock goes when the object does. */
let lock: Database.Database | null = null;

/** False when another host runs on this folder; that one is asked to show its window. Fails where no file can be locked. */
export function lockSingleInstance(onSecondStart: () => void): boolean {
  const folder = userDataDir('instance');
  const signal = join(folder, 'second-start');
  lock = lockFile(join(folder, 'lock'));
  if (!lock) {
    requireLocks(join(folder, `lock-${process.pid}`));
    writeFileSync(signal, String(Date.now()));
    return false;
  }
  writeFileSync(signal, '');
  leaveAddress('');
  watch(folder, { persistent: false }, (_, name) => {
    if (name === 'second-start') onSecondStart();
  });
  return true;
}

/** Null when it is locked already, and on some network drives always; on others it fails. */
function lockFile(path: string): Database.Database | null {
  const candidate = new Database(path, { timeout: 0 });
  try {
    return candidate.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    candidate.close();
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    return null;
  }
}

/** Tries it with a file that nobody else has. */
function requireLocks(path: string): void {
  const own = lockFile(path);
  own?.close();
  rmSync(path);
  if (!own) throw new Error('No file can be locked here');
}

/** Where the program is found, for whoever starts it a second time. */
export function leaveAddress(address: string): void {
  writeFileSync(addressFile(), address);
}

/** Empty while the running host has none. */
export function readAddress(): string {
  try {
    return readFileSync(addressFile(), 'utf8');
  } catch {
    return '';
  }
}

function addressFile(): string {
  return userDataPath('instance', 'address');
}

export function releaseSingleInstance(): void {
  lock?.close();
  lock = null;
}
