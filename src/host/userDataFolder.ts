import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { isPackaged } from './build.ts';

/** Development has a folder of its own, beside the one with the user's real work. */
export function findUserDataFolder(): string {
  const folder = process.env.QUORVANTILE_DATA ? resolve(process.env.QUORVANTILE_DATA) : platformFolder();
  return isPackaged ? folder : `${folder}-dev`;
}

function platformFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  const parent = {
    darwin: join(homedir(), 'Library', 'Application Support'),
    win32: APPDATA || join(homedir(), 'AppData', 'Roaming'),
  }[process.platform as string];
  return join(parent ?? (XDG_CONFIG_HOME || join(homedir(), '.config')), 'quorvantile');
}
