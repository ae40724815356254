import { accessSync, chmodSync, constants, existsSync, mkdirSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { databaseFile } from '../db/index.ts';
import { isPackaged } from './build.ts';

/** Development has a folder of its own, beside the one with the user's real work. */
export function findUserDataFolder(): string {
  const folder = process.env.QUORVANTILE_DATA ? resolve(process.env.QUORVANTILE_DATA) : platformFolder();
  return isPackaged ? folder : `${folder}-dev`;
}

/** Set on folders that belong to everybody, such as /tmp. */
const SHARED_FOLDER = 0o1000;

/** Makes the folder if need be, and closes it to all other users of the computer. Fails when nothing can be saved there. */
export function prepareUserDataFolder(folder: string): void {
  mkdirSync(folder, { recursive: true });
  const { uid, mode } = statSync(folder);
  if (uid === process.getuid?.() && !(mode & SHARED_FOLDER)) chmodSync(folder, 0o700);
  for (const path of [folder, databaseFile()]) {
    if (existsSync(path)) accessSync(path, constants.W_OK);
  }
}

function platformFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  const parent = {
    darwin: join(homedir(), 'Library', 'Application Support'),
    win32: APPDATA || join(homedir(), 'AppData', 'Roaming'),
  }[process.platform as string];
  return join(parent ?? (XDG_CONFIG_HOME || join(homedir(), '.config')), 'quorvantile');
}
