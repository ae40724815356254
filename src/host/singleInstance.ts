/**
 * One host for each data folder, since two would disturb each other's work in the database. The lock is one that the
 * operating system takes back when a process ends, however it ends, so none can be left behind.
 */
import { readFileSync, watch, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { userDataDir, userDataPath } from '../base/paths.ts';

/** Held for the whole life of the process: the lock goes when the object does. */
let lock: Database.Database | null = null;

/** False when another host runs on this folder; that one is asked to show its window. */
export function lockSingleInstance(onSecondStart: () => void): boolean {
  const folder = userDataDir('instance');
  const signal = join(folder, 'second-start');
  const candidate = new Database(join(folder, 'lock'), { timeout: 0 });
  try {
    candidate.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    candidate.close();
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    writeFileSync(signal, String(Date.now()));
    return false;
  }
  lock = candidate;
  writeFileSync(signal, '');
  leaveAddress('');
  watch(folder, { persistent: false }, (_, name) => {
    if (name === 'second-start') onSecondStart();
  });
  return true;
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
